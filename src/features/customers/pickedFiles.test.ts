import { expect, it } from 'vitest';

import { customerFileFrom } from './pickedFiles';

it.each([
  [
    { uri: 'u', name: '合同.PDF', type: 'application/octet-stream', size: 9 },
    { file_type: 'pdf', file_size: 9 },
  ],
  [
    { uri: 'u', name: '扫描件', type: 'application/pdf', size: 9 },
    { file_type: 'pdf', file_name: '扫描件' },
  ],
  [{ uri: 'u', name: '账单.png', type: 'image/png', size: 9 }, { file_type: 'image' }],
  [
    { uri: 'u', width: 1, height: 1 },
    { file_type: 'image', file_name: '未知文件', file_size: 0 },
  ],
])('turns the picked file %j into %j', (picked, file) => {
  expect(customerFileFrom(picked, { customerId: 'c1' })).toMatchObject({
    ...file,
    file_uri: 'u',
    customer_id: 'c1',
  });
});
