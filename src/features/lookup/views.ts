/** The components that other features may use. */
export { type CompanyRow, CompanyRows } from './CompanyFacts';
