export const nativeMotion = false;
