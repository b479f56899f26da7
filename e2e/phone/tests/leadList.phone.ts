import { people } from '../../../server/company/seed/people';
import { KEYS } from '../../../server/outside/lookup/keys.mjs';
import { expect, test } from '../fixtures';

test.for(['network', 'offline'] as const)(
  '%s: creates, tags and calls a lead, fills in its registry data and edits it in a batch',
  async (edition, { phone, openApp }) => {
    const name = '疏勒县昆仑农机有限责任公司';
    await openApp({ edition, signedInAs: people.wangLei });
    phone.secrets.set('app_api_keys', JSON.stringify({ llmApiKey: KEYS.llm }));
    await phone.open('/outcall-list');
    await phone.press('新建');
    await phone.type('客户名称', name);
    await phone.type('手机号', '0998-2822222');
    await phone.press('峰平谷');
    await phone.type('平价(元/kWh)', '0.28');
    await phone.press('保存');
    await phone.confirms('线索客户已创建');
    await phone.type('搜索客户名称、手机号、地区...', '2822222');
    await phone.sees('共 1 家');

    await phone.press('状态');
    await phone.press('已入市');
    await phone.back();
    await phone.press('跟进标签');
    await phone.press('已报价');
    await phone.press('保存');
    await phone.sees('设置标签: 已报价');
    await phone.press('备注');
    await phone.press('暂无意向');
    await phone.press('保存');
    await phone.press('0998-2822222');
    expect(phone.links.opened).toEqual(['tel:09982822222']);

    await phone.press('查询工商信息');
    await phone.sees('法人代表');
    await phone.press('一键填写');
    await phone.confirms('已更新：地址、法人');

    await phone.press('筛选');
    await phone.press('高级筛选');
    await phone.type('最低 如 0.20', '0.28');
    await phone.press('批量编辑');
    await phone.press('选本页（1）');
    await phone.press('工商信息');
    await phone.press('一键填写(1)');
    await phone.sees('成功更新 1 家客户');
    await phone.press('填写字段');
    await phone.press('所属地区');
    await phone.type('输入值', '和田');
    await phone.press('确认编辑');
    await phone.confirms('将修改 1 条线索的「所属地区」，无法撤销。');
    await phone.confirms('已更新 1 条记录');
  },
);
