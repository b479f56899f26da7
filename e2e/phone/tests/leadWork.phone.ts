import { people } from '../../../server/company/seed/people';
import { KEYS } from '../../../server/outside/lookup/keys.mjs';
import { expect, test } from '../fixtures';

test.for(['network', 'offline'] as const)(
  '%s: follows up, edits and schedules a lead, fills in its registry data and deletes it',
  async (edition, { phone, openApp }) => {
    const name = '疏勒县昆仑农机有限责任公司';
    await openApp({ edition, signedInAs: people.wangLei });
    phone.secrets.set('app_api_keys', JSON.stringify({ llmApiKey: KEYS.llm }));
    await phone.open('/company-search');
    await phone.type('输入企业名称查询工商信息', '昆仑');
    await phone.press(name);
    await phone.press('一键填写到线索客户');
    await phone.confirms('已加入线索客户名单');

    await phone.open('/outcall-customer-detail', { id: name });
    await phone.press('添加跟进记录');
    await phone.press('已打电话联系');
    await phone.type('跟进内容', '年底到期');
    await phone.press('有意向');
    await phone.press('已报价');
    await phone.press('保存');
    await phone.confirms('跟进记录已添加');
    await phone.sees('1 条');

    await phone.press('编辑');
    await phone.type('手机号', '0998-1234567');
    await phone.choose('用电量', '3-5万度电');
    await phone.press('保存');
    await phone.confirms('客户信息已更新');
    await phone.sees('0998-1234567');
    await phone.press('拨打电话');
    expect(phone.links.opened).toEqual(['tel:09981234567']);

    await phone.press('跟进记录');
    await phone.sees('已打电话联系');
    await phone.press('编辑');
    await phone.type('跟进内容', '明年到期');
    await phone.press('保存');
    await phone.confirms('跟进记录已更新');

    await phone.open('/outcall-followup-all');
    await phone.press('明年到期');
    await phone.confirms('内容已复制');
    await phone.open('/followup-records');
    await phone.press('筛选');
    await phone.choose('全部跟进标签', '已报价');
    await phone.press('复制');
    await phone.press('客户名称 + 备注');
    await phone.confirms('已复制到剪贴板');
    expect(phone.system.clipboard).toContain('跟进标签：已报价\n客户状态：有意向\n备注：明年到期');

    await phone.open('/outcall-appointment');
    await phone.press('新建预约');
    await phone.press('点击选择客户');
    await phone.type('搜索客户名称', '农机');
    await phone.press(name);
    await phone.press(/^预约日期/);
    await phone.type('年', '2099');
    await phone.press('确定');
    await phone.press('保存预约');
    await phone.sees('预约已创建');
    await phone.press('全部日期');
    await phone.type('年', '2099');
    await phone.press('确定');
    await phone.sees('共 1 个预约');
    await phone.press('标记完成');
    await phone.sees('已完成');

    await phone.open('/outcall-company-search');
    await phone.press('选客户查');
    await phone.type('搜索线索客户', '农机');
    await phone.press(name);
    await phone.press('开始查询');
    await phone.sees('已勾选 1 条');
    await phone.press('一键填写');
    await phone.confirms('已更新 1 位客户');

    await phone.open('/outcall-customer-detail', { id: name });
    await phone.sees('0998-6571120');
    await phone.press('跟进记录');
    await phone.press('删除');
    await phone.sees('确认删除');
    await phone.press('删除');
    await phone.sees('添加第一条跟进');
    await phone.back();
    await phone.sees('0 条');
    await phone.press('删除客户');
    await phone.press('删除');
    await phone.confirms('客户已删除');
  },
);
