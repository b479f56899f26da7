/** Prepares the build for the tests, the same that `npm start` serves. Rebuilds it after changes. */
export default async function buildApp(): Promise<void> {
  const { ensureWebBuild } = await import('../scripts/lib/builds.mjs');
  await ensureWebBuild();
}
