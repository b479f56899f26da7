/** The variables of the custom share template, each with the description that its menu row shows. */

const TOTALS = {
  '@拜访客户数': '插入拜访客户总数',
  '@实地拜访数': '插入实地拜访次数',
  '@电话拜访数': '插入电话拜访次数',
  '@待跟进数': '插入待跟进客户数',
  '@已签约数': '插入已签约客户数',
  '@有意向数': '插入有意向客户数',
  '@无意向数': '插入无意向客户数',
  '@竞品签约数': '插入竞品签约客户数',
  '@到期未续约数': '插入到期未续约客户数',
  '@新增客户数': '插入新增客户数',
};

const CUSTOMER = {
  '@客户名字': '插入客户门头名称',
  '@联系人': '插入联系人姓名',
  '@电话': '插入客户电话',
  '@地址': '插入客户地址',
  '@客户状态': '插入客户当前状态',
  '@经营类型': '插入客户经营类型',
  '@所属地区': '插入客户所属地区',
  '@序号': '插入客户序号（1、2、3...）',
};

const VISIT = {
  '@拜访类型': '插入实地/电话/微信拜访',
  '@拜访时间': '插入具体拜访时间',
  '@拜访内容': '插入跟进记录详情',
  '@备注': '插入客户备注',
  '@现场照片': '插入拜访照片',
  '@拜访次数': '插入该客户在统计周期内的拜访次数',
  '@下次拜访时间': '插入下次拜访计划时间',
  '@下次拜访内容': '插入下次拜访计划内容',
};

const BUSINESS = {
  '@合同进度': '插入合同进度',
  '@合同价格': '插入合同价格',
  '@合同到期': '插入合同到期日',
  '@续约状态': '插入续约状态',
  '@竞争对手': '插入竞品名称',
  '@竞品价格': '插入竞品价格',
  '@进度状态': '插入进度状态',
};

const TIME = {
  '@统计日期': '插入统计的日期',
  '@统计周期': '插入统计周期（今日/本周/本月）',
  '@当日日期': '插入分享时的当天日期',
  '@明日规划': '插入明日预约客户',
  '@分享时间': '插入分享时的日期和时间',
  '@分享人': '插入当前登录用户名',
};

export const FOOTER_MARKER = '@页脚内容';

/** Variable with one value for the whole text. */
export type GlobalVariable = keyof typeof TOTALS | keyof typeof TIME;
/** Variable whose lines are repeated for each visited customer. */
export type CustomerVariable = keyof typeof CUSTOMER | keyof typeof VISIT | keyof typeof BUSINESS;

export const GLOBAL_VARIABLES = Object.keys({ ...TOTALS, ...TIME }) as GlobalVariable[];
export const PER_CUSTOMER_VARIABLES = Object.keys({
  ...CUSTOMER,
  ...VISIT,
  ...BUSINESS,
}) as CustomerVariable[];

interface VariableGroup {
  name: string;
  variables: { variable: string; description: string }[];
}

const group = (name: string, descriptions: Record<string, string>): VariableGroup => ({
  name,
  variables: Object.entries(descriptions).map(([variable, description]) => ({ variable, description })),
});

/** The menu of the settings screen. */
export const SHARE_VARIABLE_GROUPS = [
  group('汇总统计', TOTALS),
  group('客户信息', CUSTOMER),
  group('拜访详情', VISIT),
  group('商务信息', BUSINESS),
  group('时间与日期', { ...TIME, [FOOTER_MARKER]: '插入此变量后，后面的内容将在所有客户信息下方显示' }),
];

const NOT_IN_EDITOR: string[] = ['@竞品签约数', '@到期未续约数'] satisfies GlobalVariable[];

export const EDITOR_VARIABLE_GROUPS: VariableGroup[] = SHARE_VARIABLE_GROUPS.map(({ name, variables }) => ({
  name,
  variables: variables.filter(({ variable }) => !NOT_IN_EDITOR.includes(variable)),
}));
