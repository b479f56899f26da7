import { type Company } from './company';

/** Returns a counter for `countsByPerson`. The query needs the columns `person` (phone number) and `n`. */
export const countBy =
  (sql: string) =>
  ({ db }: Company): Map<string, number> =>
    new Map(db.all<{ person: string; n: number }>(sql).map(({ person, n }) => [person, n]));
