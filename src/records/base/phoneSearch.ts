/** Without what people put between its groups. */
export const bareNumber = (text: string): string => text.replace(/[\s-]/g, '');

/** A number is found however it is written: "138 0013 8000" by "13800138000", and the other way round. */
export function holdsNumber(phone: unknown, keyword: string): boolean {
  const wanted = bareNumber(keyword);
  return /^\d+$/.test(wanted) && bareNumber(String(phone ?? '')).includes(wanted);
}
