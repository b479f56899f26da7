import { afterEach, beforeEach, vi } from 'vitest';

import type { FuelRecord } from '@/records/driving';
import { type DialogRequest, registerDialogListener } from '@/ui/dialogs';
import { registerToastListener } from '@/ui/feedback/toast';

export const trip = (more: Partial<Record<keyof FuelRecord, unknown>> = {}) =>
  ({
    id: 'a',
    record_date: '2026-03-04',
    driver_id: 'd1',
    driver_name: '艾力',
    vehicle_type: 'fuel',
    mileage: 100,
    ...more,
  }) as FuelRecord;

/** Collects the messages shown in each test, as "title / text". Questions are confirmed. */
export function messagesForTests(): string[] {
  const said: string[] = [];
  beforeEach(() => {
    said.length = 0;
    for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
    registerToastListener(({ title }) => said.push(title ?? ''));
    registerDialogListener(({ title, message, buttons }: DialogRequest) => {
      if (buttons) buttons.at(-1)?.onPress?.();
      else said.push(`${title} / ${message}`);
    });
  });
  afterEach(() => void vi.useRealTimers());
  return said;
}

export const setToday = (day: string) =>
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${day}T12:00:00`) });
