import { createRequire } from 'node:module';

import { inProject } from './project.mjs';

/** Older ones lose a value across an `await` in one arm of a conditional; only the phone would show it. */
const OLDEST = '250829098.0.17';

/** Fails unless the compiler that React Native takes for the phone's bytecode is a sound one. */
export function checkPhoneCompiler() {
  const reactNative = createRequire(inProject('package.json')).resolve('react-native/package.json');
  const { version } = createRequire(reactNative)('hermes-compiler/package.json');
  if (version.localeCompare(OLDEST, 'en', { numeric: true }) < 0) {
    throw new Error(`hermes-compiler is ${version}; before ${OLDEST} it compiles the app wrongly.`);
  }
}
