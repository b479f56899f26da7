/** The business registry: what other features may use. */
export { API_KEYS_KEY, getApiKeys } from './apiKeys';
export { type CompanyInfo } from './companyInfo';
export { batchFetchCompanyInfo, fetchCompanyCandidates, fetchCompanyInfo } from './companyLookup';
export { saveSearchRecord } from './history/searchRecords';
export {
  type LeadFill,
  leadFillFrom,
  showFilled,
  showFillFailed,
  showNothingToFill,
  writeFill,
} from './leadFill';
