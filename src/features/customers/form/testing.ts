import { vi } from 'vitest';

import type { AlertConfig } from '@/ui/dialogs';

import type { FormChanges } from './customerFormState';
import { FormSession } from './FormSession';
import type { FormParams } from './formStart';

/** Opens a form without rendering it. `told` records its messages, `answers` are the user's replies. */
export function openFormForTests(params: Partial<FormParams> = {}) {
  const told: string[] = [];
  const answers: boolean[] = [];
  const screen = { isShown: true, left: 0, opened: [] as unknown[] };
  const ask = async ({ title, message }: AlertConfig) => {
    told.push([title, message].filter(Boolean).join('：'));
    return answers.shift() ?? true;
  };
  const say = (title: string, message?: string) => ask({ title, message });
  const alert = {
    showAlert: ask,
    showSuccess: say,
    showError: say,
    showWarning: say,
    showInfo: say,
    showConfirm: say,
  };
  const session = new FormSession(params, {
    alert,
    open: (path, given) => screen.opened.push([path, given]),
    back: () => void screen.left++,
    reveal: () => undefined,
    isShown: () => screen.isShown,
  });
  return { session, fields: session.fields, alert, told, answers, screen };
}

/** The fields that are needed to save a customer. */
export const COMPLETE: FormChanges = {
  shopSignName: '天山酒店',
  region: '疏勒县',
  address: '人民路 1 号',
  businessType: '酒店',
  visitType: '实地拜访',
  content: '见到经理',
  followUpDate: '2027-03-05',
  monthlyVolume: '12',
  latitude: 39.4,
  longitude: 76.1,
};

export const quiet = (): void => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
};
