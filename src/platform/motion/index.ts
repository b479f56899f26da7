/** Whether the platform can run animations of opacity and transforms outside JavaScript. */
export const nativeMotion = true;
