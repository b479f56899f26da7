import type { Company } from '../base/company';
import type { Route } from './routes';

/**
 * A family of endpoints: its routes, its tables and what the rest of the service needs to know of it. Each
 * stands in the folder of its subject, and is named in `families.ts`.
 */
export interface Family {
  routes: Route[];
  /** `CREATE TABLE …` statements, run once in an empty database. */
  tables?: string;
  /** `code` of this family's successful answers, 200 if not given. */
  successCode?: number;
  /** Functions that count each person's records, by phone number; used by the list of people. */
  countsByPerson?: Partial<Record<PersonCount, (company: Company) => Map<string, number>>>;
}

export type PersonCount = 'customerCount' | 'leadCount' | 'followupCount';
