/** The components that other features may use. */
export { type CompanyRow, CompanyRows, RegistrationBadge } from './CompanyFacts';
