/** Generates the Android project in a temporary copy and checks its manifest and build settings. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';

import {
  androidPermissions,
  blockedAndroidPermissions,
  gradleSettings,
  linkSchemes,
  lookChanges,
} from '../config/android';
import { releaseSettings, signingVariables } from '../config/signing';
import { systemFont } from '../src/platform/fonts';
import { inProject, run, tool } from './lib/project.mjs';

const COPIED = ['app.config.ts', 'src/config.ts', 'config', 'assets', 'package.json', 'tsconfig.json'];

function missingFrom(manifest: string): string[] {
  const permissions = manifest.match(/<uses-permission [^>]*>/g) ?? [];
  const isAsked = (name: string) =>
    permissions.some((line) => line.includes(`"${name}"`) && !line.includes('tools:node="remove"'));
  const queries = /<queries>[\s\S]*<\/queries>/.exec(manifest)?.[0] ?? '';
  const handled = /android:configChanges="([^"]*)"/.exec(manifest)?.[1]?.split('|') ?? [];
  return [
    ...lookChanges.filter((name) => !handled.includes(name)).map((name) => `configChanges: ${name}`),
    ...androidPermissions.filter((name) => !isAsked(name)),
    ...blockedAndroidPermissions.filter(isAsked).map((name) => `a block of ${name}`),
    ...linkSchemes
      .filter((scheme) => !queries.includes(`android:scheme="${scheme}"`))
      .map((name) => `query ${name}:`),
    ...(manifest.includes('android:scheme="kelvane"') ? [] : ["the app's own URL scheme"]),
  ];
}

/** Checks that the app's data is copied neither to the cloud nor to another phone. */
function missingRules(manifest: string, rules: string): string[] {
  const kinds = ['cloud-backup', 'device-transfer'];
  const excludes = (kind: string) =>
    new RegExp(`<${kind}>(\\s*<exclude domain="\\w+" path="."/>){9}\\s*</${kind}>`).test(rules);
  return [
    ...(manifest.includes('android:dataExtractionRules="@xml/data_extraction_rules"')
      ? []
      : ['the data extraction rules']),
    ...kinds.filter((kind) => !excludes(kind)).map((kind) => `exclusions from ${kind}`),
  ];
}

function missingForRelease(gradle: string): string[] {
  const usesOfDebugKey = gradle.match(/signingConfigs\.debug/g) ?? [];
  const isDebugOnly = usesOfDebugKey.length === 1 && /\bdebug \{[^{}]*signingConfigs\.debug/.test(gradle);
  return [
    ...(isDebugOnly ? [] : ['a release build without the debug key']),
    ...Object.values(signingVariables)
      .filter((name) => !gradle.includes(`System.getenv("${name}")`))
      .map((name) => `signing with ${name}`),
    ...Object.values(releaseSettings)
      .flat()
      .filter((name) => !gradle.includes(`"${name}"`))
      .map((name) => `a check of ${name}`),
  ];
}

async function main(): Promise<number> {
  const copy = fs.mkdtempSync(path.join(os.tmpdir(), 'kelvane-android-'));
  try {
    for (const name of COPIED) fs.cpSync(inProject(name), path.join(copy, name), { recursive: true });
    fs.symlinkSync(inProject('node_modules'), path.join(copy, 'node_modules'), 'junction');
    const { code, output } = await run(tool('expo'), ['prebuild', '-p', 'android', '--no-install'], {
      quiet: true,
      cwd: copy,
      env: { CI: '1' },
    });
    if (code !== 0) {
      console.error(output);
      return 1;
    }
    const read = (file: string) => fs.readFileSync(path.join(copy, 'android', file), 'utf8');
    const manifest = read('app/src/main/AndroidManifest.xml');
    const settings = read('gradle.properties').split('\n');
    const wanted = Object.entries(gradleSettings).map(([name, value]) => `${name}=${value}`);
    const application = read('app/src/main/java/com/kelvane/crm/MainApplication.kt');
    const knowsFont = application.includes(`addCustomFont("${systemFont.fontFamily}", `);
    const missing = [
      ...missingFrom(manifest),
      ...missingRules(manifest, read('app/src/main/res/xml/data_extraction_rules.xml')),
      ...missingForRelease(read('app/build.gradle')),
      ...wanted.filter((setting) => !settings.includes(setting)),
      ...(knowsFont ? [] : ['the system font for all texts']),
    ];
    if (missing.length > 0) console.error(`The Android project lacks:\n  ${missing.join('\n  ')}`);
    return missing.length > 0 ? 1 : 0;
  } finally {
    fs.rmSync(copy, { recursive: true, force: true });
  }
}

void main().then((code) => process.exit(code));
