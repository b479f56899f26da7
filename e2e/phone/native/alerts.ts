import type { Engine } from '../engine/Engine';

const BUTTONS = { buttonPositive: -1, buttonNegative: -2, buttonNeutral: -3 };

type Button = keyof typeof BUTTONS;
type Alert = { title: string; message: string } & Partial<Record<Button, string>>;
type OnAction = (action: string, button?: number) => void;

/** Simulates Android's own message box. The driver reads and presses it like the rest of the screen. */
export function alerts(engine: Engine) {
  let shown: { alert: Alert; onAction: OnAction } | undefined;
  engine.nativeModule('DialogManagerAndroid', {
    getConstants: () => ({ ...BUTTONS, buttonClicked: 'buttonClicked', dismissed: 'dismissed' }),
    showAlert: (alert: Alert, _onError: unknown, onAction: OnAction) => void (shown = { alert, onAction }),
  });

  function close(action: string, button?: number): void {
    const onAction = shown?.onAction;
    shown = undefined;
    onAction?.(action, button);
  }

  const buttons = () =>
    (Object.keys(BUTTONS) as Button[]).flatMap((button) => {
      const text = shown?.alert[button];
      return text ? [{ text, press: () => close('buttonClicked', BUTTONS[button]) }] : [];
    });

  return {
    isOpen: () => shown !== undefined,
    texts: () =>
      shown ? [shown.alert.title, shown.alert.message, ...buttons().map(({ text }) => text)] : [],
    buttons,
    dismiss: () => close('dismissed'),
  };
}
