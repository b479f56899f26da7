import { createRequire } from 'node:module';

import { inProject } from './project.mjs';

/**
 * The oldest correct version. Earlier ones lose a value across an `await` in one branch of a conditional, but
 * only on a phone.
 */
const OLDEST = '250829098.0.17';

/** Throws if React Native's compiler for the phone's bytecode is too old to be correct. */
export function checkPhoneCompiler() {
  const reactNative = createRequire(inProject('package.json')).resolve('react-native/package.json');
  const { version } = createRequire(reactNative)('hermes-compiler/package.json');
  if (version.localeCompare(OLDEST, 'en', { numeric: true }) < 0) {
    throw new Error(`hermes-compiler is ${version}; before ${OLDEST} it compiles the app wrongly.`);
  }
}
