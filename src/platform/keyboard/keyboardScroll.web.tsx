import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { ScrollView, type ScrollViewProps, View } from 'react-native';

import { dismissKeyboard, keyboardState, onKeyboard } from './keyboardState.web';
import { FIELD_CLEARANCE } from './types';

export type KeyboardAwareScrollViewProps = ScrollViewProps & { ref?: Ref<ScrollView> };

/** A scroll view that keeps the focused text field above the keyboard. */
export function KeyboardAwareScrollView({
  ref,
  children,
  keyboardDismissMode,
  onTouchMove,
  ...props
}: KeyboardAwareScrollViewProps) {
  const scroller = useRef<ScrollView>(null);
  const [{ visible, height }, setKeyboard] = useState(keyboardState);
  useImperativeHandle(ref, () => scroller.current!);
  useEffect(() => onKeyboard(setKeyboard), []);

  useEffect(() => {
    if (!visible) return;
    const node = scroller.current as unknown as HTMLElement;
    const clear = () => scrollFieldClear(node, window.innerHeight - height - FIELD_CLEARANCE);
    clear();
    node.addEventListener('focusin', clear);
    return () => node.removeEventListener('focusin', clear);
  }, [visible, height]);

  return (
    <ScrollView
      {...props}
      ref={scroller}
      // Only a touch hides the keyboard, because the browser also scrolls by itself, to show a focused field.
      onTouchMove={(event) => {
        onTouchMove?.(event);
        const dragsField = (event.target as unknown) === document.activeElement;
        if (keyboardDismissMode === 'on-drag' && !dragsField) dismissKeyboard();
      }}
    >
      {children}
      {visible && <View style={{ height }} />}
    </ScrollView>
  );
}

function scrollFieldClear(scroller: HTMLElement, lowest: number): void {
  const field = document.activeElement;
  if (!field || !scroller.contains(field)) return;
  const below = field.getBoundingClientRect().bottom - lowest;
  if (below > 0) scroller.scrollTop += below;
}
