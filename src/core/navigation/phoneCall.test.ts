import { expect, it } from 'vitest';

import { openedLinks } from '@/platform/linking/index.node';
import { registerDialogListener } from '@/ui/dialogs';

import { makePhoneCall, phoneNumbersIn } from './phoneCall';

it.each([
  ['0998-2550112，13800138000', '0998-2550112|13800138000'],
  ['0998-2822222 13800138000', '0998-2822222|13800138000'],
  ['0998 2822222  138 0013 8000', '0998 2822222|138 0013 8000'],
  ['138 0013 8000', '138 0013 8000'],
  ['+86 138 0013 8000', '+86 138 0013 8000'],
  ['5888 8888 138 0013 8000', '5888 8888|138 0013 8000'],
  ['2822222 2822223', '2822222|2822223'],
  ['400 820 8820', '400 820 8820'],
  ['13800138000、13800138000；110/ 同微信\n(0998)2822222', '13800138000|110|(0998)2822222'],
  ['13800138000 8001', '13800138000 8001'],
  ['2822222/3', '2822222'],
  ['139****9000、0998-2822222', '0998-2822222'],
])('finds in %j the numbers %s', (text, numbers) => expect(phoneNumbersIn(text).join('|')).toBe(numbers));

it('dials the chosen number, and none when the user cancels', async () => {
  let press = '0998-2550112';
  registerDialogListener(({ title, buttons }) => {
    expect(title).toBe('选择号码');
    buttons!.find(({ text }) => text === press)!.onPress!();
  });
  await makePhoneCall('0998-2550112,13800138000');
  press = '取消';
  await makePhoneCall('0998-2550112,13800138000');
  await makePhoneCall('总机 (0998) 2822222');
  expect(openedLinks).toEqual(['tel:09982550112', 'tel:总机09982822222']);
});
