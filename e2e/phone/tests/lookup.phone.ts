import { people } from '../../../server/company/seed/people';
import { KEYS } from '../../../server/outside/lookup/keys.mjs';
import { expect, test } from '../fixtures';

test.for(['network', 'offline'] as const)(
  '%s: adds a suggested company as a lead, fills in its data and keeps it in the history',
  async (edition, { phone, openApp }) => {
    const name = '疏勒县昆仑农机有限责任公司';
    await openApp({ edition, signedInAs: people.wangLei });
    phone.secrets.set('app_api_keys', JSON.stringify({ llmApiKey: KEYS.llm }));
    await phone.open('/company-search');
    await phone.type('输入企业名称查询工商信息', '昆仑');
    await phone.press(name);
    await phone.press('拨打电话');
    await phone.press('一键填写到线索客户');
    await phone.confirms('已加入线索客户名单');
    expect(phone.links.opened).toEqual(['tel:09986571120']);

    await phone.press('批量查询');
    await phone.type('搜索客户名称...', '农机');
    await phone.press('全选');
    await phone.press('查询(1)');
    await phone.press('一键填写');
    await phone.confirms('已更新：地址、法人、手机号');

    await phone.start();
    await phone.open('/company-search-records');
    await phone.press('查看详情');
    await phone.sees('农业机械销售与维修');
  },
);
