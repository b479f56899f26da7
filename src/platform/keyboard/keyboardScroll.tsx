import type { Ref } from 'react';
import type { ScrollView, ScrollViewProps } from 'react-native';
import { KeyboardAwareScrollView as AwareScrollView } from 'react-native-keyboard-controller';

import { FIELD_CLEARANCE } from './types';

export type KeyboardAwareScrollViewProps = ScrollViewProps & { ref?: Ref<ScrollView> };

/** A scroll view that keeps the focused text field above the keyboard. */
export function KeyboardAwareScrollView({ ref, ...props }: KeyboardAwareScrollViewProps) {
  return <AwareScrollView ref={ref as never} bottomOffset={FIELD_CLEARANCE} {...props} />;
}
