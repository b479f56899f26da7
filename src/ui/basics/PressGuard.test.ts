import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PressGuard } from './PressGuard';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('lets a double tap through once and is free again soon', () => {
  const guard = new PressGuard();
  const action = vi.fn();
  guard.press(action);
  guard.press(action);
  expect(action).toHaveBeenCalledTimes(1);
  vi.runAllTimers();
  guard.press(action);
  expect(action).toHaveBeenCalledTimes(2);
});

it('is held as long as the work runs, shows it, and is freed when it fails', async () => {
  const guard = new PressGuard();
  const busy: boolean[] = [];
  const saves: (() => void)[] = [];
  const save = vi.fn(() => new Promise<void>((resolve) => saves.push(resolve)));
  guard.press(save, undefined, (now) => busy.push(now));
  await vi.advanceTimersByTimeAsync(5000);
  guard.press(save);
  expect(save).toHaveBeenCalledOnce();
  expect(busy).toEqual([true]);
  saves[0]!();
  await vi.advanceTimersByTimeAsync(200);
  expect(busy).toEqual([true, false]);
  expect(() =>
    guard.press(() => {
      throw new Error('refused');
    }),
  ).toThrow('refused');
  await vi.advanceTimersByTimeAsync(200);
  guard.press(save);
  expect(save).toHaveBeenCalledTimes(2);
});

it('stays held while the screen it led away from is covered', () => {
  const guard = new PressGuard();
  const open = vi.fn();
  let focused = true;
  let comeBack = () => {};
  const screen = {
    isFocused: () => focused,
    addListener: (_event: 'focus', listener: () => void) => {
      comeBack = listener;
      return () => {};
    },
  };
  guard.press(open, screen);
  focused = false;
  vi.runAllTimers();
  guard.press(open, screen);
  expect(open).toHaveBeenCalledOnce();
  comeBack();
  guard.press(open, screen);
  expect(open).toHaveBeenCalledTimes(2);
});
