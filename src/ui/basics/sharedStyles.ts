import { StyleSheet, type TextStyle } from 'react-native';

/** Caches one style per value. A new style object for every text would have to be resolved on every render. */
function cachedStyle<Value>(styleOf: (value: Value) => TextStyle): (value: Value) => TextStyle {
  const made = new Map<Value, TextStyle>();
  return (value) => {
    if (!made.has(value)) made.set(value, StyleSheet.create({ style: styleOf(value) }).style);
    return made.get(value)!;
  };
}

export const colorStyle = cachedStyle((color: string) => ({ color }));
export const sizeStyle = cachedStyle((fontSize: number) => ({ fontSize }));
