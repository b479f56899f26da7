import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { shownAlerts } from '@/platform/systemAlert/index.node';

import { AlertController, type OpenAlert } from './AlertController';
import { DialogController } from './DialogController';
import {
  type DialogRequest,
  emitDialog,
  registerDialogListener,
  showAlert,
  showConfirm,
  showNotice,
  showStandingNotice,
} from './index';
import { onStandingNotice } from './standingNotice';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  registerDialogListener(null);
});

describe('the dialog on screen', () => {
  let card: DialogRequest | null;
  let calls: string[];
  let controller: DialogController;

  beforeEach(() => {
    card = null;
    calls = [];
    controller = new DialogController((request) => (card = request));
    registerDialogListener(controller.accept);
  });

  const say = (text: string) => () => void calls.push(text);
  const ask = (title: string, priority?: number) =>
    showAlert(title, '', [{ text: '取消' }, { text: '确定', onPress: say(`${title} yes`) }], {
      onDismiss: say(`${title} no`),
      onLost: say(`${title} lost`),
      priority,
    });

  it.each([
    { priorities: [0, 0], shown: 'second', dismissed: ['first lost'] },
    { priorities: [10, 100], shown: 'second', dismissed: ['first no', 'first lost'] },
    { priorities: [100, 0], shown: 'first', dismissed: ['second lost'] },
    { priorities: [undefined, -1], shown: 'first', dismissed: ['second lost'] },
  ])('with priorities $priorities, is the $shown of two', ({ priorities, shown, dismissed }) => {
    ask('first', priorities[0]);
    ask('second', priorities[1]);
    expect(card?.title).toBe(shown);
    expect(calls).toEqual(dismissed);
  });

  it("as a standing notice, can't be dismissed or replaced except by a required update", () => {
    ask('saving');
    showStandingNotice('disabled', '');
    ask('failed');
    showStandingNotice('expired', '');
    controller.dismiss(card!);
    expect(card?.title).toBe('disabled');
    ask('update', 100);
    expect(card?.title).toBe('update');
  });

  it("runs a button's action once, after closing, and not the dismissal as well", () => {
    ask('delete');
    const open = card!;
    controller.press(open, open.buttons![1]!);
    controller.press(open, open.buttons![1]!);
    controller.dismiss(open);
    expect(card).toBeNull();
    expect(calls).toEqual([]);
    vi.runAllTimers();
    expect(calls).toEqual(['delete yes']);
  });

  it('is dismissed only once, even when the dismissal handler fails', () => {
    emitDialog({
      title: 'update',
      onDismiss: () => {
        calls.push('later');
        throw new Error('nobody listens');
      },
    });
    const open = card!;
    controller.dismiss(open);
    controller.dismiss(open);
    vi.runAllTimers();
    expect(calls).toEqual(['later']);
  });

  it('is followed by a dialog that was requested while it closed, whatever its priority', () => {
    ask('forced', 100);
    controller.dismiss(card!);
    ask('next');
    expect(card).toBeNull();
    vi.runAllTimers();
    expect(card?.title).toBe('next');
    expect(calls).toEqual(['forced no']);
  });

  it('stays open when a button of the previous dialog has opened it', () => {
    showNotice('saved', '', () => showAlert('what now'));
    controller.press(card!, card!.buttons![0]!);
    vi.runAllTimers();
    expect(card?.title).toBe('what now');
  });
});

it('falls back to the system alert when no dialog host is mounted', () => {
  const onCancel = vi.fn();
  showConfirm('退出', '确定退出吗？', () => {}, { onCancel, danger: true });
  const alert = shownAlerts.at(-1)!;
  expect(alert.buttons?.map(({ text, style }) => [text, style])).toEqual([
    ['取消', 'cancel'],
    ['确定', 'destructive'],
  ]);
  alert.onDismiss?.();
  expect(onCancel).toHaveBeenCalledOnce();
});

describe('an alert that returns an answer', () => {
  it("returns false when another alert replaces it, else the user's choice after it has closed", async () => {
    let card: OpenAlert | null = null;
    const answers: string[] = [];
    const controller = new AlertController((alert) => (card = alert));
    const ask = (title: string) =>
      void controller.ask({ title }).then((yes) => answers.push(`${title} ${yes}`));

    ask('first');
    ask('second');
    await vi.advanceTimersByTimeAsync(0);
    expect(answers).toEqual(['first false']);

    controller.answer(card!, true);
    await vi.advanceTimersByTimeAsync(100);
    ask('third');
    expect(answers).toEqual(['first false']);
    await vi.advanceTimersByTimeAsync(100);
    expect(answers).toEqual(['first false', 'second true']);
    expect(card!.config.title).toBe('third');
  });

  it("gives way to a standing notice, and isn't shown while that is open", async () => {
    let notice: DialogRequest | null = null;
    const dialogs = new DialogController((request) => (notice = request));
    registerDialogListener(dialogs.accept);
    let card: OpenAlert | null = null;
    const controller = new AlertController((alert) => (card = alert));
    const stop = onStandingNotice(controller.giveWay);
    const open = controller.ask({ title: 'leave?' });
    showStandingNotice('disabled', '');
    await vi.runAllTimersAsync();
    expect([await open, await controller.ask({ title: 'expired' })]).toEqual([false, false]);

    dialogs.press(notice!, { text: '确定' });
    void controller.ask({ title: 'wrong password' });
    expect(card!.config.title).toBe('wrong password');
    stop();
  });
});
