/** Empty on the phone: the controls for browser tests are in `deviceSession.web.ts`. */
export {};
