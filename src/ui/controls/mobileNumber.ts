const MOBILE_LENGTH = 11;

/** Extracts a mobile number from typed or pasted text: "+86 138-0013-8000" → "13800138000". */
export const mobileNumber = (text: string): string =>
  text
    .replace(/[\s-]/g, '')
    .replace(/^\+86|^(?:00)?86(?=1[3-9]\d{9})/, '')
    .slice(0, MOBILE_LENGTH);
