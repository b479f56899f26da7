import type { Engine } from '../engine/Engine';

interface Options {
  keychainService?: string;
}

/** Like the phone, rejects an option that is present but has no value. */
const nameOf = (key: string, options: Options = {}): string => {
  if ('keychainService' in options && typeof options.keychainService !== 'string')
    throw new Error('keychainService: no text');
  return options.keychainService ? `${options.keychainService}-${key}` : key;
};

/** Simulates the secure store and returns its content. */
export function secrets(engine: Engine): Map<string, string> {
  const values = new Map<string, string>();
  engine.expoModule('ExpoSecureStore', {
    getValueWithKeyAsync: async (key: string, options: Options) => values.get(nameOf(key, options)) ?? null,
    setValueWithKeyAsync: async (value: string, key: string, options: Options) =>
      void values.set(nameOf(key, options), value),
    deleteValueWithKeyAsync: async (key: string, options: Options) =>
      void values.delete(nameOf(key, options)),
  });
  return values;
}
