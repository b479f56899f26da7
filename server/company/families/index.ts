import { type Family } from '../family';
import { currentUser } from './currentUser';
import { customerDuplicates } from './customerDuplicates';
import { customerFiles } from './customerFiles';
import { customers } from './customers';
import { customerTimeline } from './customerTimeline';
import { drivingCosts } from './drivingCosts';
import { filters } from './filters';
import { leads } from './leads';
import { offlineSignIns } from './offlineSignIns';
import { photos } from './photos';
import { reminders } from './reminders';
import { settings } from './settings';
import { signIn } from './signIn';
import { teams } from './teams';
import { uploads } from './uploads';

/** Every family of endpoints. A new one is a file beside this one and a line here. */
export const families: readonly Family[] = [
  signIn,
  currentUser,
  settings,
  uploads,
  filters,
  teams,
  offlineSignIns,
  customers,
  customerTimeline,
  customerDuplicates,
  customerFiles,
  leads,
  reminders,
  drivingCosts,
  photos,
];
