import type { Engine } from '../engine/Engine';

/** The secure store. */
export function secrets(engine: Engine): Map<string, string> {
  const values = new Map<string, string>();
  engine.expoModule('ExpoSecureStore', {
    getValueWithKeyAsync: async (key: string) => values.get(key) ?? null,
    setValueWithKeyAsync: async (value: string, key: string) => void values.set(key, value),
    deleteValueWithKeyAsync: async (key: string) => void values.delete(key),
  });
  return values;
}
