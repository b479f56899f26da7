/** `height` is measured from the lower edge of the screen. */
export type KeyboardState = { visible: boolean; height: number };

export type KeyboardListener = (state: KeyboardState) => void;

/** A focused field stays at least this far above the keyboard. */
export const FIELD_CLEARANCE = 100;
