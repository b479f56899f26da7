/** The roads run through the build that `npm start` serves, made anew when its sources have changed. */
export default async function buildApp(): Promise<void> {
  const { ensureWebBuild } = await import('../scripts/lib/project.mjs');
  await ensureWebBuild();
}
