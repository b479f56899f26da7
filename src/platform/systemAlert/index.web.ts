import type { SystemAlertButton, SystemAlertOptions } from './types';

/** Uses the browser's own dialogs: a notice, a yes-or-no question, or a numbered choice. */
export function systemAlert(
  title = '',
  message = '',
  buttons: SystemAlertButton[] = [],
  { onDismiss }: SystemAlertOptions = {},
): void {
  const text = [title, message].filter(Boolean).join('\n\n');
  if (buttons.length <= 1) {
    window.alert(text);
    buttons[0]?.onPress?.();
    return;
  }
  const cancel = buttons.find((button) => button.style === 'cancel');
  const others = buttons.filter((button) => button !== cancel);
  const chosen = others.length === 1 ? confirmed(text, others[0]!) : picked(text, others);
  if (chosen) chosen.onPress?.();
  else if (cancel) cancel.onPress?.();
  else onDismiss?.();
}

function confirmed(text: string, button: SystemAlertButton): SystemAlertButton | undefined {
  return window.confirm(`${text}\n\n${button.text}？`) ? button : undefined;
}

function picked(text: string, buttons: SystemAlertButton[]): SystemAlertButton | undefined {
  const choices = buttons.map((button, index) => `${index + 1}. ${button.text}`);
  return buttons[Number(window.prompt([text, '', ...choices].join('\n'))) - 1];
}
