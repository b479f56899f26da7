/** Without what people put between its groups, and the country that a phone's list of calls puts before them. */
export const bareNumber = (text: string): string => text.replace(/[\s-]/g, '').replace(/^\+86/, '');

/** A number is found however it is written: "138 0013 8000" by "13800138000", and the other way round. */
export function holdsNumber(phone: unknown, keyword: string): boolean {
  const wanted = bareNumber(keyword);
  return /^\d+$/.test(wanted) && bareNumber(String(phone ?? '')).includes(wanted);
}
