import { onBackButton } from '../backButton';

const DIALOG_STYLE =
  'border:0;border-radius:16px;padding:24px;min-width:260px;max-width:320px;font:16px system-ui,sans-serif';
const BUTTON_STYLE = 'font:inherit;border:0;background:none;padding:8px 12px';

export interface PageQuestion {
  /** Stands above the buttons. */
  content: Node;
  confirm: string;
  cancel: string;
  /** Takes the dialog away, as if it had been cancelled. */
  signal?: AbortSignal;
}

/** A dialog over everything on the page, where a phone shows one of its own. Answers whether it was confirmed. */
export function askOnPage({ content, confirm, cancel, signal }: PageQuestion): Promise<boolean> {
  const dialog = document.createElement('dialog');
  dialog.style.cssText = DIALOG_STYLE;
  // Enter presses the first button, so the one that confirms comes first.
  dialog.innerHTML = `
    <form method="dialog" style="display:grid;gap:20px">
      <div style="display:flex;flex-direction:row-reverse;gap:12px">
        <button value="ok" style="${BUTTON_STYLE};color:#2563EB"></button>
        <button formnovalidate style="${BUTTON_STYLE}"></button>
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
