import { NO_SHARE_SHEET, type NewFile, shareNewFile } from '@/core/exchange/newFile';
import { type NewSheet, writeSpreadsheet, type WrittenValue, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { documentFolder } from '@/platform/fileSystem';
import { leadColumns, type SheetFieldName } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';

import { type Column, exportCell } from './columns';

export const BLANK_SHEET = '空白模板';

const sheetOf = (
  name: string,
  columns: readonly Column[],
  rows: readonly (readonly WrittenValue[])[],
): NewSheet => ({
  name,
  rows: [columns.map(({ heading }) => heading), ...rows],
  widths: columns.map(({ heading }) => Math.max(15, heading.length * 2)),
});

async function share(
  sheets: readonly NewSheet[],
  file: Omit<NewFile, 'content'>,
  failure: string,
): Promise<void> {
  try {
    const { isShared } = await shareNewFile({
      ...file,
      content: await writeSpreadsheet(sheets),
      type: XLSX_TYPE,
    });
    if (!isShared) throw new Error(NO_SHARE_SHEET);
  } catch (error) {
    console.error(failure, error);
    throw error;
  }
}

export function exportCustomersFrontend(
  leads: readonly Lead[],
  name = `外呼名单_${todayKey()}.xlsx`,
): Promise<void> {
  const rows = leads.map((lead) => leadColumns.map((column) => exportCell(lead, column)));
  return share([sheetOf('客户数据', leadColumns, rows)], { name, title: '导出客户数据' }, '导出失败:');
}

/** Five invented businesses, column by column. */
const EXAMPLES: Partial<Record<SheetFieldName, string>> = {
  customer_name: '示例-云岭纺织厂|示例-绿洲百货超市|示例-胡杨驿站酒店|示例-清泉小区物业|示例-金穗农机厂',
  company_name:
    '喀什云岭纺织有限公司|疏勒县绿洲百货商贸有限公司|莎车县胡杨驿站酒店管理有限公司|和田清泉物业服务有限公司|阿克苏金穗农机制造有限公司',
  phone: '13800000001|13800000002|13800000003|13800000004|13800000005',
  region: '喀什地区喀什市|喀什地区疏勒县|喀什地区莎车县|和田地区和田市|阿克苏地区阿克苏市',
  address:
    '喀什市纺织路 18 号|疏勒县胜利北路 66 号|莎车县古城路 9 号|和田市迎宾路 120 号|阿克苏市工业园区 3 号路',
  latitude: '39.4704|39.4014|38.4142|37.1120|41.1677',
  longitude: '75.9898|76.0481|77.2458|79.9135|80.2634',
  legal_person: '张建国|李秀兰|艾力·买买提|王海燕|赵志强',
  last_note: '已发报价单，等待回复|下周提供电费单|已与其他公司签约|微信沟通中|合同年底到期',
  follow_up_tag: '已报价|待报价|已拒绝|已加微信|重点跟进',
  power_station: '城东供电所|疏勒镇供电所|莎车镇供电所|城区供电所|园区供电所',
  industry_type: '纺织服装|批发零售|住宿餐饮|物业管理|机械制造',
  visit_type: '实地拜访|电话拜访|电话拜访|微信|实地拜访',
  customer_status: '有意向|待跟进|无意向|待跟进|有意向',
  entry_status: '已入市|未入市|已入市|未入市|未续约合同',
  meter_number: '6500000000001|6500000000002|6500000000003|6500000000004|6500000000005',
  usage_monthly_kwh: '180000|25000|60000|8000|',
  usage_raw_kwh: '||||3600000',
  price_mode: '固定价|固定价|固定价|固定价|峰平谷',
  fixed_price: '0.28|0.32|0.30|0.33|',
  peak_price: '||||0.49',
  flat_price: '||||0.28',
  valley_price: '||||0.07',
  source: '导入|导入|导入|导入|导入',
  owner_name: '张三|张三|李四|李四|王五',
};

export function downloadTemplateFrontend(): Promise<void> {
  const columns = leadColumns.filter(({ help }) => help);
  const examples = [0, 1, 2, 3, 4].map((row) =>
    columns.map(({ name }) => EXAMPLES[name]?.split('|')[row] ?? ''),
  );
  const help = columns.map(({ name, heading, help }) => [
    heading,
    name === 'customer_name' ? '必填' : '选填',
    help,
  ]);
  const sheets = [
    sheetOf('导入模板', columns, examples),
    { name: '填写说明', rows: [['列名', '是否必填', '填写说明'], ...help], widths: [18, 10, 60] },
    sheetOf(BLANK_SHEET, columns, []),
  ];
  return share(sheets, { name: '线索客户导入模板(含5条示例).xlsx', folder: documentFolder }, '下载模板失败:');
}
