import { choose, expect, expectMessage, field, press, pressLong, test } from './fixtures';

for (const edition of ['network', 'offline'] as const) {
  test(`${edition}: creates a lead, edits it on its card, finds it by filters, starts its conversion and deletes it`, async ({
    page,
    openApp,
  }) => {
    test.slow();
    const name = '天山雪面粉厂';
    const card = page.getByRole('article', { name });
    const onCard = (label: string) => card.getByRole('button', { name: label, exact: true }).first().tap();
    await openApp({ edition, signedInAs: '13900000001', at: '/outcall-list' });

    await press(page, '新建');
    await field(page, '客户名称').fill(name);
    await field(page, '手机号').fill('0998-2822222');
    await page.getByPlaceholder('如 180').fill('180');
    await press(page, '保存');
    await expectMessage(page, '线索客户已创建');
    await expect(card).toContainText('0998-2822222');
    await expect(card).toContainText('年体量 180 万度 · 月均 15 万度');

    await onCard('状态');
    await press(page, '有意向');
    await press(page, '关闭');
    await expect(card).toContainText('客户状态: 有意向');
    await onCard('跟进标签');
    await page.getByPlaceholder('新增标签，如：已发合同').fill('已发合同');
    await press(page, '添加');
    await press(page, '保存');
    await expect(card).toContainText('设置标签: 已发合同');
    await onCard('备注');
    await press(page, '有意向，需报价');
    await press(page, '保存');
    await expect(card).toContainText(/最后跟进：[\d-]+有意向，需报价/);
    await expect(page.getByText('保存中')).toHaveCount(0);

    await page.reload();
    await press(page, '筛选');
    await choose(page, '客户状态', '有意向');
    await choose(page, '跟进时间', '今天跟进');
    await choose(page, '月电量', '11-15万度电');
    await expect(page.getByRole('article')).toHaveCount(1);
    await expect(card).toContainText('已发合同');
    await press(page, '收起筛选');

    await pressLong(card);
    await press(page, '转为正式客户');
    await press(page, '转为正式');
    await expect(field(page, '门头对外名称')).toHaveValue(name);
    await page.goto('/outcall-list');

    await page.getByRole('searchbox').fill('天山雪');
    await press(page, '批量编辑');
    await page.getByRole('checkbox', { name }).tap();
    await press(page, '删除');
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap();
    await expectMessage(page, '成功删除 1 个客户');
    await expect(page.getByText('没有符合当前筛选条件的客户')).toBeVisible();
    await press(page, '返回');
    await expect(page.getByRole('heading', { name: '客户列表' })).toBeVisible();
  });
}

test('a double tap on save adds a note only once', async ({ page, openApp }) => {
  await page.clock.install();
  await openApp({ signedInAs: '13900000005', at: '/outcall-list' });
  await page.getByRole('button', { name: '备注', exact: true }).first().tap();
  await page.getByPlaceholder('输入跟进备注...').fill('明天再打');
  await page.clock.pauseAt(Date.now() + 60_000);
  const { x, y } = (await page.getByRole('button', { name: '保存', exact: true }).boundingBox())!;
  await page.touchscreen.tap(x + 20, y + 20);
  await page.clock.runFor(120);
  await page.touchscreen.tap(x + 20, y + 20);
  await page.clock.resume();
  await expect(page.getByText('保存中')).toHaveCount(0);
  await page.goto('/followup-records');
  await expect(page.getByText('1 家 · 1 条')).toBeVisible();
});

test("keeps the note begun on a lead's card while Android ends the app, until it is saved", async ({
  page,
  openApp,
}) => {
  await openApp({ signedInAs: '13900000005', at: '/outcall-list' });
  const lead = page.getByRole('article').first();
  const note = page.getByPlaceholder('输入跟进备注...');
  const leaveAndRestart = async () => {
    await page.evaluate(() => globalThis.__device.appState.set('background'));
    await page.waitForTimeout(500);
    await page.reload();
    await lead.getByRole('button', { name: '备注', exact: true }).tap();
  };
  await lead.getByRole('button', { name: '备注', exact: true }).tap();
  await note.fill('老板下午三点回电');
  await leaveAndRestart();
  await expect(note).toHaveValue('老板下午三点回电');
  await press(page, '保存');
  await expect(lead).toContainText('老板下午三点回电');
  await leaveAndRestart();
  await expect(page.getByText('已填入上次未保存的内容')).toHaveCount(0);
  await expect(note).toHaveValue('');
});

test('keeps the appointment begun during a call while Android ends the app', async ({ page, openApp }) => {
  await openApp({ signedInAs: '13900000005', at: '/outcall-appointment' });
  await press(page, '新建预约');
  await press(page, /^客户/);
  await page.getByPlaceholder('搜索客户名称').fill('华盛');
  await page.getByText('华盛汽修厂').tap();
  await press(page, /^预约日期/);
  await field(page, '年').fill('2031');
  await press(page, '确定');
  await field(page, '备注').fill('带上报价单');
  await page.evaluate(() => globalThis.__device.appState.set('background'));
  await page.waitForTimeout(500);
  await page.reload();
  await press(page, '新建预约');
  await expect(field(page, '备注')).toHaveValue('带上报价单');
  await press(page, '保存预约');
  const saved = page.getByRole('article').filter({ hasText: '带上报价单' });
  await expect(saved).toContainText('华盛汽修厂');
  await expect(saved).toContainText('2031-');
  await press(page, '新建预约');
  await expect(field(page, '备注')).toHaveValue('');
});

test('asks before the back button discards a follow-up entry', async ({ page, openApp }) => {
  await openApp({ signedInAs: '13900000005', at: '/outcall-list' });
  const lead = page.getByRole('article').first();
  await lead.tap({ position: { x: 16, y: 16 } });
  await press(page, '添加跟进记录');
  await field(page, '跟进内容').fill('老板下午三点回电');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toContainText('尚未保存');
  await press(page, '取消');
  await press(page, '保存');
  await expectMessage(page, '跟进记录已添加');
  await expect(page.getByText('老板下午三点回电').first()).toBeVisible();
});

test('a tap beside the form for an appointment keeps what was typed', async ({ page, openApp }) => {
  await openApp({ signedInAs: '13900000005', at: '/outcall-appointment' });
  await press(page, '新建预约');
  await field(page, '备注').fill('带上报价单');
  await page.touchscreen.tap(10, 200);
  await press(page, '保存预约');
  await expectMessage(page, '请先选择要预约的客户');
  await expect(field(page, '备注')).toHaveValue('带上报价单');
});

test('asks before the back button discards a new or edited lead', async ({ page, openApp }) => {
  await openApp({ signedInAs: '13900000005', at: '/outcall-list' });
  const slip = async () => {
    await page.keyboard.press('Escape');
    await expect(page.getByRole('dialog').last()).toContainText('尚未保存');
    await press(page, '取消');
  };
  await press(page, '新建');
  await field(page, '客户名称').fill('天山雪面粉厂');
  await slip();
  await press(page, '保存');
  await expectMessage(page, '线索客户已创建');
  await page.getByRole('article', { name: '天山雪面粉厂' }).tap({ position: { x: 16, y: 16 } });
  await press(page, '编辑');
  await expect(field(page, '客户名称')).toHaveValue('天山雪面粉厂');
  await field(page, '手机号').fill('13800138000');
  await slip();
  await press(page, '保存');
  await expectMessage(page, '客户信息已更新');
  await expect(page.getByText('13800138000').first()).toBeVisible();
});

test('the back button leads from the lead list to the previous screen, or else to the customers', async ({
  page,
  openApp,
}) => {
  await openApp({ edition: 'offline', signedInAs: '13900000005', at: '/outcall-list' });
  await expect(page.getByRole('heading', { name: '线索客户' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('heading', { name: '客户列表' })).toBeVisible();
  await page.getByRole('tab', { name: '统计' }).tap();
  await page.getByText('线索客户名单').tap();
  await expect(page.getByRole('heading', { name: '线索客户' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('线索客户名单')).toBeVisible();
});

test("a new usage range replaces a lead's exact usage", async ({ page, openApp }) => {
  await openApp({ edition: 'offline', signedInAs: '13900000005', at: '/outcall-list' });
  await press(page, '新建');
  await field(page, '客户名称').fill('棉纺厂');
  await page.getByPlaceholder('如 180').fill('180');
  await press(page, '保存');
  await expectMessage(page, '线索客户已创建');
  const card = page.getByRole('article', { name: '棉纺厂' });
  await pressLong(card);
  await press(page, '编辑客户');
  await choose(page, '用电量（月体量）', '3-5万度电');
  await press(page, '保存');
  await expectMessage(page, '已保存修改');
  await expect(card).toContainText('月体量 3-5万度电');
});
