import type { View } from 'react-native';

/**
 * Serves as the `ref` of a view that may appear under the user's finger. Not needed on a phone, where only
 * the view on which a touch began receives it.
 */
export function ownTouchesOnly(_view: View | null): void {}

/** Call this after a long press. Not needed on a phone, where its touch ends without a tap. */
export function dropRestOfTouch(): void {}
