import type { Ref } from 'react';
import type { View, ViewProps } from 'react-native';

/** The `ref` of a list's row. A phone tells the list by itself where a row has moved to. */
export const useMovedRow = (_index: number, _onLayout: ViewProps['onLayout']): Ref<View> => null;
