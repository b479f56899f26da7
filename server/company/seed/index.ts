import type { Company } from '../base/company';
import { seedCustomers, seedSignedCompanies } from './customers';
import { seedCustomerFiles, seedPhotos } from './files';
import { seedGroupHistory, seedJoinRequests, seedOfflineSignIns, seedVersions } from './history';
import { seedAdHocRoute, seedDrivingCosts, seedReminders } from './journeys';
import { seedLeads } from './leads';
import { seedForgetReminders, seedMessages } from './messages';
import { seedPeople } from './people';
import { seedVisits } from './visits';

/** Steps that fill an empty database, in this order. */
const parts: ((company: Company) => void)[] = [
  seedPeople,
  seedGroupHistory,
  seedJoinRequests,
  seedOfflineSignIns,
  seedVersions,
  seedCustomers,
  seedSignedCompanies,
  seedVisits,
  seedLeads,
  seedReminders,
  seedForgetReminders,
  seedMessages,
  seedDrivingCosts,
  seedAdHocRoute,
  seedPhotos,
  seedCustomerFiles,
];

/** Fills the database with demonstration data, dated around the present day. */
export function seedCompany(company: Company): void {
  if (company.env.NODE_ENV === 'production')
    throw new Error('Demonstration data must not get into production.');
  for (const part of parts) part(company);
}
