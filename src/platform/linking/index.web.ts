import { registerDevice } from '../web/device.web';

const opened: string[] = [];
const refused: string[] = [];
/** Schemes that an installed app accepts. Links with others are refused, so that their web address is tried. */
const installed = new Set(['tel', 'sms', 'mailto']);

export async function openLink(url: string): Promise<void> {
  const scheme = url.slice(0, url.indexOf(':')).toLowerCase();
  const isWebPage = scheme === 'http' || scheme === 'https';
  if (!isWebPage && !installed.has(scheme)) {
    refused.push(url);
    throw new Error(`No app opens ${url}`);
  }
  opened.push(url);
  if (isWebPage) window.open(url, '_blank', 'noopener');
}

export async function openSystemSettings(): Promise<void> {
  opened.push('settings:');
}

registerDevice('linking', {
  opened,
  refused,
  install: (scheme: string) => void installed.add(scheme),
  uninstall: (scheme: string) => void installed.delete(scheme),
});
