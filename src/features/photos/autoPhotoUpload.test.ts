import { expect, it, vi } from 'vitest';

import { apiFetch } from '@/core/backend/apiClient';
import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { registerToastListener } from '@/ui/feedback/toast';

import { runAutoPhotoUpload, uploadAfterEvent } from './autoPhotoUpload';
import { storedPhoto } from './testing';

const company = await companyForTests();
const UPLOAD = 'POST /api/v1/upload/image';

it('uploads pending photos at most once a minute, and reports only successful uploads', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const toasts: unknown[] = [];
  registerToastListener(({ text }) => toasts.push(text));
  expect(await runAutoPhotoUpload()).toBeNull();

  await signInOnPhone(company, '13900000005');
  company.faults.refuse(UPLOAD);
  await Promise.all([storedPhoto(), storedPhoto(), storedPhoto()]);
  expect(await runAutoPhotoUpload()).toBeNull();
  expect(await runAutoPhotoUpload(true)).toEqual({ ok: 0, fail: 3 });

  company.faults.clear();
  company.faults.answer(UPLOAD, 500, {}, 1);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000);
  expect(await Promise.all([runAutoPhotoUpload(), runAutoPhotoUpload(true)])).toEqual([
    { ok: 2, fail: 1 },
    null,
  ]);
  await runAutoPhotoUpload(true);
  expect(toasts).toEqual(['成功上传 2 张，1 张稍后重试', '成功上传 1 张']);
});

it('retries an unanswered photo upload on the next answered request, but only once', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  const stop = startBackgroundJob({ onNetworkBack: true }, (_, occasion) => uploadAfterEvent(occasion));
  try {
    await signInOnPhone(company, '13900000005');
    await runAutoPhotoUpload(true);
    const uploads = () => company.requests.filter(({ path }) => path.endsWith('/upload/image')).length;
    const before = uploads();
    const others = async () => {
      for (let minute = 0; minute < 5; minute++) {
        vi.setSystemTime(Date.now() + 60_000);
        await apiFetch('/settings');
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
    };
    company.faults.dropAnswer(UPLOAD);
    await storedPhoto();
    await eventually(() => expect(uploads() - before).toBe(2));
    await others();
    expect(uploads() - before).toBe(2);

    company.faults.clear();
    expect(await runAutoPhotoUpload(true)).toEqual({ ok: 1, fail: 0 });
    company.faults.dropAnswer(UPLOAD, 1);
    await storedPhoto();
    await eventually(() => expect(uploads() - before).toBe(5));
  } finally {
    stop();
    vi.useRealTimers();
  }
});
