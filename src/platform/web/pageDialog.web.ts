import { onBackButton } from '../backButton';

const BLUE = '#2563EB';
/** The shadow dims the page as the app's own dialogs do. */
const DIALOG_STYLE = `box-sizing:border-box;width:312px;border:0;border-radius:16px;padding:20px;
  font:16px system-ui,sans-serif;box-shadow:0 0 0 100vmax rgba(0,0,0,0.45)`;
const BUTTON_STYLE = `flex:1;min-height:48px;border:1px solid ${BLUE};border-radius:10px;font:inherit;font-weight:600`;

export interface PageQuestion {
  /** Element to show above the buttons. */
  content: Node;
  confirm: string;
  cancel: string;
  /** Closes the dialog, as if it had been cancelled. */
  signal?: AbortSignal;
}

/** Shows a dialog over the whole page, like a phone's system dialog. Returns whether it was confirmed. */
export function askOnPage({ content, confirm, cancel, signal }: PageQuestion): Promise<boolean> {
  const dialog = document.createElement('dialog');
  dialog.style.cssText = DIALOG_STYLE;
  // Enter presses the first button, so the one that confirms comes first.
  dialog.innerHTML = `
    <form method="dialog" style="display:grid;gap:20px">
      <div style="display:flex;flex-direction:row-reverse;gap:12px">
        <button value="ok" style="${BUTTON_STYLE};background:${BLUE};color:white"></button>
        <button formnovalidate style="${BUTTON_STYLE};background:none;color:${BLUE}"></button>
      </div>
    </form>`;
  const labels = [confirm, cancel];
  dialog.querySelectorAll('button').forEach((button, index) => button.append(labels[index]!));
  dialog.querySelector('form')!.prepend(content);
  document.body.append(dialog);
  dialog.showModal();

  const close = () => dialog.close();
  signal?.addEventListener('abort', close);
  const stopListening = onBackButton(() => {
    close();
    return true;
  }, 'lock');
  return new Promise((resolve) => {
    dialog.onclose = () => {
      stopListening();
      dialog.remove();
      resolve(dialog.returnValue === 'ok');
    };
  });
}
