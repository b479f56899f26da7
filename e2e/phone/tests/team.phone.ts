import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

const SECTIONS = [
  '账号管理',
  '权限管理',
  '现场拍照设置',
  '网络同步',
  'App 安全锁',
  '悬浮按钮设置',
  '应用设置',
];

test('offline: opens every settings section and the agreement, then wipes the data', async ({
  phone,
  openApp,
}) => {
  const customers = [{ id: 'local_1', shop_sign_name: '天山超市' }];
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers });
  await phone.press('我的');
  await phone.press('关于');
  await phone.press('检查更新');
  await phone.confirms('已是最新版本');
  await phone.press('用户协议与隐私政策');
  await phone.sees('数据保存在哪里');
  await phone.back();
  await phone.back();

  await phone.press('设置');
  for (const section of SECTIONS) await phone.press(section);
  await phone.sees('已授权');
  await phone.press('启用照片水印');
  await phone.seesNo('显示地址');
  await phone.press('离开后需指纹验证');
  await phone.press('10 分钟');
  await phone.press('清除本地数据');
  for (const text of ['确定要继续吗', '不可恢复', '本地数据已清除']) await phone.confirms(text);
  await phone.sees('同意后可进入登录页');
  expect(phone.entries.get('local_customers')).toBeUndefined();
});

test('network: an administrator edits a user and a team, approves a request and signs out', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.admin });
  await phone.press('我的');
  await phone.press('网络版本账号管理');
  await phone.press('用户管理');
  await phone.type('手机号 / 昵称', '李娜');
  await phone.press('李娜');
  await phone.press('允许导出数据');
  await phone.press('保存');
  await phone.sees('已保存');
  await phone.back();

  await phone.press('团队管理');
  await phone.press('阿克苏团队');
  await phone.press('添加成员');
  await phone.type('搜索手机号 / 昵称', '李娜');
  await phone.press('李娜');
  await phone.press('添加 (1)');
  await phone.sees('已添加成员');
  await phone.back();
  await phone.back();

  await phone.press('申请加入团队 / 小组');
  await phone.press('待审核');
  await phone.press('通过');
  await phone.sees('暂无待审核的申请');
  await phone.back();
  await phone.back();
  await phone.press('退出登录');
  await phone.press('确认退出');
  await phone.sees('使用离线版本');
});

test('network: returns to the existing tabs after the real name was changed', async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.admin });
  await phone.press('我的');
  await phone.press('网络版本账号管理');
  await phone.press('修改实名');
  await phone.type('请输入您的真实姓名', '林大燕');
  await phone.press('提交并进入');
  await phone.confirms('实名信息已保存');
  await phone.sees('消息中心');
  await phone.sees('林大燕');
  await phone.back();
  await phone.back();
  await phone.sees('客户分布');
});
