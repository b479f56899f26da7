import { onNewPhone } from '../node/newPhone';

export const openedLinks: string[] = [];
/** Tells which links an installed app accepts. */
export const linkTakers: { takes: (url: string) => boolean } = { takes: () => true };

onNewPhone(() => {
  openedLinks.length = 0;
  linkTakers.takes = () => true;
});

export async function openLink(url: string): Promise<void> {
  if (!linkTakers.takes(url)) throw new Error(`No app opens ${url}`);
  openedLinks.push(url);
}

export const openSystemSettings = (): Promise<void> => openLink('settings:');
