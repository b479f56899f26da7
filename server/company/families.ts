import { userAdministration } from './accounts/adminRoutes';
import { currentUser } from './accounts/currentUserRoutes';
import { offlineSignIns } from './accounts/offlineSignInRoutes';
import { signIn } from './accounts/signInRoutes';
import { customerDuplicates } from './customers/duplicateRoutes';
import { customerFiles } from './customers/fileRoutes';
import { customers } from './customers/routes';
import { customerTimeline } from './customers/timelineRoutes';
import { drivingCosts } from './driving/routes';
import { uploads } from './files/routes';
import type { Family } from './http/family';
import { leads } from './leads/routes';
import { messages } from './messages/routes';
import { maps } from './maps/routes';
import { photos } from './photos/routes';
import { rankings } from './ranking/routes';
import { forgetReminders } from './reminders/forgetRoutes';
import { companySearch } from './registry/routes';
import { reminders } from './reminders/routes';
import { contractWarnings } from './reminders/warningRoutes';
import { settings } from './settings/routes';
import { filters } from './teams/filterRoutes';
import { joinRequests } from './teams/joinRoutes';
import { teams } from './teams/routes';

/** All families of endpoints. A new one gets a file in its subject's folder and an entry here. */
export const families: readonly Family[] = [
  signIn,
  currentUser,
  settings,
  uploads,
  filters,
  userAdministration,
  teams,
  joinRequests,
  offlineSignIns,
  customers,
  customerTimeline,
  customerDuplicates,
  customerFiles,
  leads,
  companySearch,
  reminders,
  forgetReminders,
  contractWarnings,
  messages,
  drivingCosts,
  maps,
  photos,
  rankings,
];
