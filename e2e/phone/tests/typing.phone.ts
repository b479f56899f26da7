import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

test('a note template replaces the typed note in its text box', async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.open('/outcall-list');
  await phone.press('备注');
  await phone.type('输入跟进备注...', '年底到期');
  await phone.press('暂无意向');
  expect(phone.views('输入跟进备注...').map(({ props }) => props.text)).toEqual(['暂无意向']);
});

test('removes a surplus digit typed into a phone number', async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.open('/customer-create');
  await phone.type('手机号码', '138001380001');
  expect(phone.views('手机号码').at(-1)!.props.text).toBe('13800138000');
});

test('submitting with the keyboard includes the last typed letter', async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.type(/^搜索名称/, '金穗一', { submit: true });
  await phone.sees('没有找到匹配的客户');
  await phone.open('/outcall-list');
  await phone.press('跟进标签');
  await phone.type('新增标签，如：已发合同', '老客户', { submit: true });
  await phone.sees(/^老客户$/);
});
