import { beforeEach, expect, it, vi } from 'vitest';

import { getServerUploadSwitches } from '@/core/backend/serverSettings';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { addLocalCustomer, updateLocalCustomer } from '@/records/customers';
import { savePhotoRecord } from '@/records/photos';
import { registerToastListener } from '@/ui/feedback/toast';

import { SyncTools } from './SyncTools';

const company = await companyForTests();

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

it('reports how many photos are still pending after an upload, and why', async () => {
  let text = '';
  registerToastListener((toast) => void (text = toast.text ?? ''));
  await signInOnPhone(company, '13900000005');
  const photo = { id: 'photo_1', photoUri: 'file:///documents/photos/a.jpg', timestamp: '', createdAt: '' };
  await savePhotoRecord({ ...photo, address: '', latitude: null, longitude: null });
  const { id } = await addLocalCustomer({ shop_sign_name: '天山超市' });
  company.faults.refuse(/customer/);
  await updateLocalCustomer(id, { site_photos: ['file:///documents/photos/b.jpg'] });
  await getServerUploadSwitches();
  company.setSetting('upload_camera', false);
  await new SyncTools().uploadPhotos();
  expect(text).toBe('成功 0 张，还有 2 张等待上传（后台已关闭「拍照记录」照片上传）');
});
