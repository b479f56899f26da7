import { expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { registerToastListener } from '@/ui/feedback/toast';

import { runAutoPhotoUpload } from './autoPhotoUpload';
import { storedPhoto } from './testing';

const company = await companyForTests();
const UPLOAD = 'POST /api/v1/upload/image';

it('sends what waits for a network user, at most once a minute, and tells only of what went up', async () => {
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
