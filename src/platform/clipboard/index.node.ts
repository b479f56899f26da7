import { onNewPhone } from '../node/newPhone';

export const clipboard = { text: '' };
onNewPhone(() => void (clipboard.text = ''));

export async function copyText(text: string): Promise<void> {
  clipboard.text = text;
}
