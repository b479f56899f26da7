import { expect, it } from 'vitest';

import {
  followupTypeLabel,
  fromServerFollowupType,
  isFollowupChannel,
  normalizeFollowupType,
  toServerFollowupType,
} from './followupTypes';

it.each([
  ['电话拜访', '电话'],
  ['电话拜访客户', '实地拜访'],
  ['PHONE', '电话'],
  [' wechat ', '微信'],
  ['状态变更为已签约', '状态'],
  ['toString', '其他'],
  [0, '其他'],
  [undefined, '其他'],
])('reads the follow-up type %j as %s', (value, type) => {
  expect(normalizeFollowupType(value)).toBe(type);
});

it("converts follow-up types to the backend's and back, with tags and others as notes", () => {
  const roundTrip = (type: string) => fromServerFollowupType(toServerFollowupType(type));
  expect(['电话', '微信', '实地拜访', '状态', '备注', '标签', '其他'].map(roundTrip)).toEqual([
    '电话',
    '微信',
    '实地拜访',
    '状态',
    '备注',
    '备注',
    '备注',
  ]);
  expect(fromServerFollowupType('contract')).toBe('其他');
  expect(isFollowupChannel('跟进')).toBe(false);
  expect(followupTypeLabel(null)).toBe('其他方式');
});
