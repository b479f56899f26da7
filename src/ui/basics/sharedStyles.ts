import { StyleSheet, type TextStyle } from 'react-native';

/** One style for each value, made when it is first used: a new object at every text would be worked out every time. */
function shared<Value>(styleOf: (value: Value) => TextStyle): (value: Value) => TextStyle {
  const made = new Map<Value, TextStyle>();
  return (value) => {
    if (!made.has(value)) made.set(value, StyleSheet.create({ style: styleOf(value) }).style);
    return made.get(value)!;
  };
}

export const colorStyle = shared((color: string) => ({ color }));
export const sizeStyle = shared((fontSize: number) => ({ fontSize }));
