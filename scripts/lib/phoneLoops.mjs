import fs from 'node:fs';

import ts from 'typescript';

import { ensurePhoneBundle, phoneBundle } from './builds.mjs';

/** Number of places to show: enough to see which package they come from. */
const MOST_SHOWN = 10;

/**
 * Returns the places where a script declares a `let` or `const`, without those in strings.
 * @param {string} script
 */
function blockScopes(script) {
  const file = ts.createSourceFile('bundle.js', script, ts.ScriptTarget.Latest, false, ts.ScriptKind.JS);
  /** @type {string[]} */
  const found = [];
  /** @param {ts.Node} node */
  const look = (node) => {
    if (ts.isVariableDeclarationList(node) && node.flags & ts.NodeFlags.BlockScoped) {
      const { line } = file.getLineAndCharacterOfPosition(node.getStart(file));
      found.push(`line ${line + 1}: ${node.getText(file).slice(0, 80)}`);
    }
    ts.forEachChild(node, look);
  };
  look(file);
  return found;
}

/**
 * Throws if the Android bundle still contains `let` or `const`, which Babel turns into `var`. In a loop, the
 * phone's compiler gives them no scope of their own: functions made in a loop over 1, 2, 3 would all see 3.
 */
export async function checkPhoneLoops() {
  await ensurePhoneBundle();
  const found = blockScopes(fs.readFileSync(phoneBundle(), 'utf8'));
  if (found.length === 0) return;
  const shown = found.slice(0, MOST_SHOWN).join('\n');
  throw new Error(
    `The Android bundle declares ${found.length} times a let or const, which the phone gets wrong:\n${shown}`,
  );
}
