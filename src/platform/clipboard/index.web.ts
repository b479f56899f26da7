import { registerDevice } from '../web/device.web';

let copied = '';

export async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    copySelected(text);
  }
  copied = text;
}

/** Copies by way of a selected text field, for pages without access to the clipboard. */
function copySelected(text: string): void {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.value = text;
  field.select();
  const done = document.execCommand('copy');
  field.remove();
  if (!done) throw new Error('The browser refused to copy');
}

registerDevice('clipboard', { text: () => copied });
