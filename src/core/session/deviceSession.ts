/** The phone has no such controls; see `deviceSession.web.ts`. */
export {};
