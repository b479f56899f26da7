import type { Ref } from 'react';
import type { View, ViewProps } from 'react-native';

/** Returns the `ref` for a list row. On a phone it isn't needed: the list is told where a row has moved. */
export const useMovedRow = (_index: number, _onLayout: ViewProps['onLayout']): Ref<View> => null;
