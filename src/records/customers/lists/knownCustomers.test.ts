import { expect, it } from 'vitest';

import type { Customer } from '@/records/base/types';

import { compareWithKnown, type ListKind } from './knownCustomers';

/**
 * Customers, and the lines of an imported file: shop name, company, telephone number, address and meter. `+`
 * marks a line with a new customer, `2:` is the ID of the second customer.
 */
const EXAMPLES: [title: string, kind: ListKind, customers: string[], lines: string[]][] = [
  [
    'a known list in which every line appears twice, with one new customer',
    'list',
    ['天缘大酒店||138001|人民路1号'],
    [
      ...['天缘大酒店||138001|人民路1号', '天缘大酒店||138001|人民路1号'],
      ...['+沙棘茶馆||138002|人民路2号', '沙棘茶馆||138002|人民路2号'],
    ],
  ],
  [
    'phone numbers corrected since, and an address corrected for a known meter',
    'list',
    ['天缘大酒店||139001|人民路1号', '金穗面粉厂||139002|工业路1号|6501'],
    ['天缘大酒店||138001|人民路1号', '金穗面粉厂||138002|工业路2号|6501'],
  ],
  [
    'names, phone numbers and addresses in other spellings',
    'list',
    [
      '天缘大酒店|喀什天缘酒店有限公司|138001|人民路1号2楼',
      '老张面粉厂||138002|新疆喀什市人民路2号',
      '胡杨幼儿园||0998-2512345|学府路1号',
      '丝路宾馆||138003|文化路1号',
      '沙棘茶馆||2512347|学府路3号',
      '平安药房||138004|疏勒县开发区富民路1号',
    ],
    [
      '天缘酒店||138001/0998-2512346|喀什市人民路1号',
      '金穗面粉有限公司||138002|喀什地区喀什市人民路2号',
      '胡杨幼儿园||2512345|不详',
      '疏勒县丝路宾馆||138003|文化路1号',
      '沙棘茶馆||0998-2512347|暂无',
      '平安药房||138004|富民路1号',
    ],
  ],
  [
    'known addresses that came from geocoding, and a namesake in another township',
    'list',
    [
      '天缘大酒店||138001|天缘大酒店 新疆维吾尔自治区喀什地区喀什市恰萨街道人民东路12号',
      '胡杨幼儿园||138002|新疆维吾尔自治区喀什地区疏勒县疏勒镇胜利南路5号',
      '供销社||138003|莎车县荒地镇人民路1号',
      '丝路宾馆||138004|新疆维吾尔自治区乌鲁木齐市天山区解放南路街道新华南路8号',
      '平安药房||138005|乌鲁木齐市天山区新华南路9号',
      '古城馕店||138006|喀什市解放北路8号昆仑大厦',
      '人民医院||138007|喀什市解放北路9号门诊楼2层',
    ],
    [
      ...['天缘大酒店||138001|喀什市人民东路12号', '胡杨幼儿园||138002|疏勒县胜利南路'],
      ...['供销社||138003|莎车县荒地镇', '+供销社||138003|莎车县米夏镇人民路1号'],
      ...['丝路宾馆||138004|解放南路街道新华南路8号', '平安药房||138005|新华南路'],
      ...['古城馕店||138006|解放北路8号二楼', '人民医院||138007|解放北路9号二楼'],
    ],
  ],
  [
    'a customer with two meters, one per line',
    'list',
    ['金穗面粉厂||138001|工业路1号|6501\n6502'],
    ['金穗面粉厂||138001|工业路1号|6501', '金穗面粉厂||138001|工业路1号|6502'],
  ],
  [
    'another branch of a company, another shop at its address, and another well of a farmer',
    'list',
    ['天缘大酒店|天缘有限公司|138001|人民路1号', '1号机井||138002|泽普县'],
    [
      '天缘大酒店|天缘有限公司|138001|人民路1号',
      '+天缘大酒店|天缘有限公司|138001|滨河路2号',
      '+天缘餐厅|天缘有限公司|138001|人民路1号',
      '1号机井||138002|泽普县',
      '+11号机井||138002|泽普县',
    ],
  ],
  [
    'another well that differs only in its meter',
    'list',
    ['机井||138001|依玛乡4村|6501'],
    ['+机井||138001|依玛乡4村|6502'],
  ],
  [
    'known wells without a name, and another one',
    'list',
    ['||138001|依玛乡4村|6501', '|||依玛乡4村|6502'],
    ['||138001|依玛乡4村|6501', '|||依玛乡4村|6502', '+||138001|依玛乡4村|6503'],
  ],
  [
    "an owner's second shop on another floor, and more tenants of a market",
    'list',
    ['平安药房||138001|人民路1号一楼', ...['A1', 'A14', 'A16'].map((at) => `干果店||2512345|东湖市场${at}`)],
    [
      ...['+平安药房||138001|人民路1号2楼', '干果店||2512345|东湖市场A1'],
      ...['+干果店||2512345|东湖市场A12', '+宏达有限公司||2512345|东湖市场'],
    ],
  ],
  [
    'two new shops that differ only in their meter',
    'list',
    [],
    ['+天缘有限公司||138001|人民路1号|6501', '+天缘有限公司||138001|人民路1号|6502'],
  ],
  [
    'a third shop of the same name at the same address, with its own phone number',
    'list',
    ['天缘有限公司||138001|人民路1号', '天缘有限公司||138002|人民路1号'],
    ['+天缘有限公司||138003|人民路1号'],
  ],
  [
    'namesakes in the same village or county, on the same road, or in another market',
    'list',
    [
      ...['胡杨幼儿园||138001|依玛乡4村', '供销社||138003|泽普县胜利路1号', '加油站||138005|45团315国道旁'],
      ...['古城馕店||138007|东门市场3号', '沙棘茶馆||138009|东湖夜市3号'],
    ],
    [
      ...['+胡杨幼儿园||138002|依玛乡4村', '+供销社||138004|泽普县', '+加油站||138006|45团315国道旁'],
      ...['+古城馕店||138008|南门市场3号', '+沙棘茶馆||138010|西湖夜市3号'],
    ],
  ],
  [
    'another petrol station with the same hotline, when the known address is vague',
    'list',
    ['加油站||95504|泽普县|6501'],
    ['加油站||95504|泽普县|6501', '+加油站||95504|泽普县胜利路1号'],
  ],
  [
    'a shop sign and address changed since, with a known meter',
    'list',
    ['马记茶庄||138002|滨河路2号|6501', '胡杨幼儿园', '供销社'],
    ['老马茶叶店||138002|滨河路3号|6501', '胡杨幼儿园', '供销社'],
  ],
  ['a house number added since', 'list', ['天缘大酒店||138001|人民路12号'], ['天缘大酒店||138001|人民路']],
  [
    "a village's well and a school's canteen, when village and school are customers themselves",
    'list',
    ['依玛乡4村|依玛乡4村|138001|依玛乡4村', '第一中学|第一中学|138002|学府路1号'],
    [
      ...['依玛乡4村|依玛乡4村|138001|依玛乡4村', '+1号机井|依玛乡4村|138001|依玛乡4村'],
      ...['第一中学|第一中学|138002|学府路1号', '+学生食堂|第一中学|138002|学府路1号'],
    ],
  ],
  [
    "an owner's second business at the same address, when the list omits the first",
    'list',
    [
      '古城馕店||138003|人民路3号',
      ...['天缘大酒店||138001|人民路1号', '老张宾馆|老张有限公司|138002|人民路2号'],
      ...['胡杨幼儿园', '供销社', '人民医院'],
    ],
    [
      ...['+天缘火锅城||138001|人民路1号', '+金穗有限公司||138002|人民路2号'],
      ...['+买买提抓饭||138003|人民路3号|6501', '胡杨幼儿园', '供销社', '人民医院'],
    ],
  ],
  [
    'more branches, stations, wells and tenants, when the list omits the first ones',
    'list',
    [
      ...['天缘大酒店||138001|人民路1号', '1号机井||138002|依玛乡4村', '水泵||138003|依玛乡4村|6501'],
      ...['加油站||95504|泽普县', '充电站||95505|莎车县荒地镇人民路1号', '老张宾馆||138004|人民路2号'],
      ...['古城馕店||2512345|文化路1号|6502', '沙棘茶馆||2512345|文化路1号|6502'],
      ...['机井||138006|依玛乡4村', '惠民超市||138007', '喀什宏达有限公司||138008'],
      ...['胡杨幼儿园', '供销社', '人民医院', '第一中学', '第二中学', '第三中学', '林场', '渔场'],
    ],
    [
      ...['+天缘大酒店||138001|滨河路2号', '+11号机井||138002|依玛乡4村', '+水泵||138003|依玛乡4村|6503'],
      ...['+加油站||95504|叶城县', '+充电站||95505|莎车县米夏镇人民路1号', '+金穗公司||138005|人民路2号'],
      ...['古城馕店||2512345|文化路1号|6502', '+平安药房||2512345|文化路1号|6502'],
      ...['+东机井||138006|依玛乡4村', '+城东惠民超市||138007', '宏达有限公司||138008'],
      ...['胡杨幼儿园', '供销社', '人民医院', '第一中学', '第二中学', '第三中学', '林场', '渔场'],
    ],
  ],
  [
    "a list of only new customers, with an owner's second business and a namesake",
    'list',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园|||学府路1号'],
    ['+天缘火锅城||138001|人民路1号', '+胡杨幼儿园||138002', '+供销社'],
  ],
  [
    'a new tenant of a market with one phone number, when another tenant was renamed since',
    'list',
    ['1号铺||2512345|人民路1号', '2号铺||2512345|人民路1号', '古丽女装||2512345|人民路1号'],
    ['1号铺||2512345|人民路1号', '2号铺||2512345|人民路1号', '+4号铺||2512345|人民路1号'],
  ],
  [
    'phone numbers and addresses of customers known only by name',
    'list',
    ['天缘大酒店', '胡杨幼儿园'],
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园||138002|学府路1号'],
  ],
  [
    'a phone number added to an export that was reduced to names and numbers',
    'list',
    ['胡杨幼儿园|||学府路1号', '天缘大酒店||138001|人民路1号'],
    ['胡杨幼儿园||138002', '天缘大酒店||138001'],
  ],
  [
    'an exported line copied for another branch, with the old ID and meter',
    'export',
    ['天缘大酒店||138001|人民路1号|6501'],
    ['+1:天缘大酒店||138001|滨河路2号|6501', '1:天缘大酒店||138001|人民路1号|6501'],
  ],
  [
    'a corrected line, and one overwritten with a new customer',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园||138002|学府路1号'],
    ['1:天缘宾馆||138001|滨河路2号', '+2:老张宾馆||138003|文化路3号'],
  ],
  [
    'an export with a copied line, imported a second time',
    'export',
    ['天缘大酒店||138001|人民路1号|6501', '天缘大酒店||138001|滨河路2号|6501'],
    ['1:天缘大酒店||138001|滨河路2号|6501', '1:天缘大酒店||138001|人民路1号|6501'],
  ],
  [
    'another branch at the end, when other lines were deleted',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园'],
    ['2:胡杨幼儿园', '+天缘大酒店||138001|文化路3号'],
  ],
  [
    'without IDs, a branch that could also be a correction of either known one',
    'export',
    ['天缘大酒店||138001|人民路1号', '天缘大酒店||138001|滨河路2号'],
    ['+天缘大酒店||138001|文化路3号'],
  ],
  [
    'without IDs, a corrected address, an added phone number and another branch',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园'],
    ['天缘大酒店||138001|滨河路2号', '胡杨幼儿园||138002', '+天缘大酒店||138003|文化路3号'],
  ],
  [
    'without IDs, corrected phone numbers and another well in the village',
    'export',
    ['合作社||138001|依玛乡4村', '供销社||138002', '机井||138003|依玛乡4村'],
    [
      ...['合作社||139001|依玛乡4村', '供销社||139002'],
      ...['机井||138003|依玛乡4村', '+机井||138004|依玛乡4村'],
    ],
  ],
  [
    'without IDs, another branch in a county, when its known one is missing',
    'export',
    ['兰州拉面||138001|泽普县', '兰州拉面||138002|叶城县'],
    ['兰州拉面||138001|泽普县', '+兰州拉面||138003|叶城县'],
  ],
];

function read(text: string) {
  const [, id, told = ''] = /^\+?(?:(\d):)?([^]*)$/.exec(text)!;
  const [shop_sign_name, company_name, phone, address, account_number] = told.split('|');
  return { id, shop_sign_name, company_name, phone, address, account_number };
}

it.each(EXAMPLES)('finds the new customers in an imported file: %s', (_case, kind, customers, lines) => {
  const known = customers.map((text, at) => ({ ...read(text), id: String(at + 1) }) as Customer);
  const { added } = compareWithKnown(
    lines.map((text) => ({ text, row: read(text) })),
    known,
    kind,
  );
  expect(added.map(({ text }) => text)).toEqual(lines.filter((text) => text.startsWith('+')));
});

it('adds nothing that a customer has under another name', () => {
  const customer = { id: '1', shop_sign_name: '天缘大酒店', contact_phone: '138001', region: '喀什市' };
  const row = { shop_sign_name: '天缘大酒店', phone: '138002', route: '疏勒县', wechat: 'ty' };
  const { completed } = compareWithKnown([{ row }], [customer as Customer], 'export');
  expect(completed).toEqual(new Map([['1', { wechat: 'ty' }]]));
});
