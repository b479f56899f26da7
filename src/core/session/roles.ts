/** The roles that may see and do everything in the company. */
const ADMINISTRATORS: readonly unknown[] = ['super_admin', 'admin'];

export const isAdministrator = (role: unknown): boolean => ADMINISTRATORS.includes(role);
