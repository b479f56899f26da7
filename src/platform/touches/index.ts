import type { View } from 'react-native';

/** The `ref` of a view that may appear under a finger. A phone gives a touch only to the view on which it began. */
export function ownTouchesOnly(_view: View | null): void {}

/** After a long press. On a phone its touch ends without a tap. */
export function dropRestOfTouch(): void {}
