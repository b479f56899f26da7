import { expect, it } from 'vitest';

import type { Customer } from '@/records/base/types';

import { compareWithKnown, type ListKind } from './knownCustomers';

/**
 * Customers, and the lines of an imported file: shop name, company, telephone number, address and meter. `+`
 * marks a line with a new customer, `2:` is the ID of the second customer.
 */
const EXAMPLES: [what: string, kind: ListKind, customers: string[], lines: string[]][] = [
  [
    'a list that comes again, with somebody new, and names everybody twice',
    'list',
    ['天缘大酒店||138001|人民路1号'],
    [
      ...['天缘大酒店||138001|人民路1号', '天缘大酒店||138001|人民路1号'],
      ...['+沙棘茶馆||138002|人民路2号', '沙棘茶馆||138002|人民路2号'],
    ],
  ],
  [
    'a number that was corrected since, and where the meter is known the address as well',
    'list',
    ['天缘大酒店||139001|人民路1号', '金穗面粉厂||139002|工业路1号|6501'],
    ['天缘大酒店||138001|人民路1号', '金穗面粉厂||138002|工业路2号|6501'],
  ],
  [
    'other spellings: the company, with the district, without the floor, the code or an address',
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
    'addresses that were found by position, with the township, and one of that street in another township',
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
    'one customer with two meters, of which each has its line',
    'list',
    ['金穗面粉厂||138001|工业路1号|6501\n6502'],
    ['金穗面粉厂||138001|工业路1号|6501', '金穗面粉厂||138001|工业路1号|6502'],
  ],
  [
    'the next branch of a company, the next shop of an owner, and the next well of a farmer',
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
    'the next well alone, of which only the meter differs',
    'list',
    ['机井||138001|依玛乡4村|6501'],
    ['+机井||138001|依玛乡4村|6502'],
  ],
  [
    'wells without a name that come again, with the next one',
    'list',
    ['||138001|依玛乡4村|6501', '|||依玛乡4村|6502'],
    ['||138001|依玛乡4村|6501', '|||依玛乡4村|6502', '+||138001|依玛乡4村|6503'],
  ],
  [
    "the owner's next shop on another floor, and the next stalls of a market",
    'list',
    ['平安药房||138001|人民路1号一楼', ...['A1', 'A14', 'A16'].map((at) => `干果店||2512345|东湖市场${at}`)],
    [
      ...['+平安药房||138001|人民路1号2楼', '干果店||2512345|东湖市场A1'],
      ...['+干果店||2512345|东湖市场A12', '+宏达有限公司||2512345|东湖市场'],
    ],
  ],
  [
    'two shops of a company that an office calls alike',
    'list',
    [],
    ['+天缘有限公司||138001|人民路1号|6501', '+天缘有限公司||138001|人民路1号|6502'],
  ],
  [
    'one more of them',
    'list',
    ['天缘有限公司||138001|人民路1号', '天缘有限公司||138002|人民路1号'],
    ['+天缘有限公司||138003|人民路1号'],
  ],
  [
    'somebody else of that name in the village, in the county, on the road, or in another market',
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
    'the next station, where the address of one is vague',
    'list',
    ['加油站||95504|泽普县|6501'],
    ['加油站||95504|泽普县|6501', '+加油站||95504|泽普县胜利路1号'],
  ],
  [
    'another sign and address, where the meter is known',
    'list',
    ['马记茶庄||138002|滨河路2号|6501', '胡杨幼儿园', '供销社'],
    ['老马茶叶店||138002|滨河路3号|6501', '胡杨幼儿园', '供销社'],
  ],
  [
    'a house number that was filled in since',
    'list',
    ['天缘大酒店||138001|人民路12号'],
    ['天缘大酒店||138001|人民路'],
  ],
  [
    'the next well and the canteen, where the village and the school go by their own names',
    'list',
    ['依玛乡4村|依玛乡4村|138001|依玛乡4村', '第一中学|第一中学|138002|学府路1号'],
    [
      ...['依玛乡4村|依玛乡4村|138001|依玛乡4村', '+1号机井|依玛乡4村|138001|依玛乡4村'],
      ...['第一中学|第一中学|138002|学府路1号', '+学生食堂|第一中学|138002|学府路1号'],
    ],
  ],
  [
    "the owner's next business in a house, where the list leaves out the first one",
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
    'the next branch, station and well, and new tenants of one house, where the list leaves out the first ones',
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
    'a list of new ones alone, with such a business and a namesake',
    'list',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园|||学府路1号'],
    ['+天缘火锅城||138001|人民路1号', '+胡杨幼儿园||138002', '+供销社'],
  ],
  [
    'a new tenant of a market with one number, where a sign was written down since',
    'list',
    ['1号铺||2512345|人民路1号', '2号铺||2512345|人民路1号', '古丽女装||2512345|人民路1号'],
    ['1号铺||2512345|人民路1号', '2号铺||2512345|人民路1号', '+4号铺||2512345|人民路1号'],
  ],
  [
    'the numbers and addresses of customers who were noted by their names',
    'list',
    ['天缘大酒店', '胡杨幼儿园'],
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园||138002|学府路1号'],
  ],
  [
    'a number that was filled into an export of which only names and numbers are left',
    'list',
    ['胡杨幼儿园|||学府路1号', '天缘大酒店||138001|人民路1号'],
    ['胡杨幼儿园||138002', '天缘大酒店||138001'],
  ],
  [
    'a line that was copied for the next branch, with its meter',
    'export',
    ['天缘大酒店||138001|人民路1号|6501'],
    ['+1:天缘大酒店||138001|滨河路2号|6501', '1:天缘大酒店||138001|人民路1号|6501'],
  ],
  [
    'a line that was mended, and one that was typed over with somebody new',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园||138002|学府路1号'],
    ['1:天缘宾馆||138001|滨河路2号', '+2:老张宾馆||138003|文化路3号'],
  ],
  [
    'the same file a second time',
    'export',
    ['天缘大酒店||138001|人民路1号|6501', '天缘大酒店||138001|滨河路2号|6501'],
    ['1:天缘大酒店||138001|滨河路2号|6501', '1:天缘大酒店||138001|人民路1号|6501'],
  ],
  [
    'a new branch at the end, where the lines of others were deleted',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园'],
    ['2:胡杨幼儿园', '+天缘大酒店||138001|文化路3号'],
  ],
  [
    'the same without the IDs: nobody knows which branch was corrected',
    'export',
    ['天缘大酒店||138001|人民路1号', '天缘大酒店||138001|滨河路2号'],
    ['+天缘大酒店||138001|文化路3号'],
  ],
  [
    'an address that was corrected, a number that was filled in, and a new branch with its own, without the IDs',
    'export',
    ['天缘大酒店||138001|人民路1号', '胡杨幼儿园'],
    ['天缘大酒店||138001|滨河路2号', '胡杨幼儿园||138002', '+天缘大酒店||138003|文化路3号'],
  ],
  [
    'numbers that were corrected where no door is known, and the next well of the village, without the IDs',
    'export',
    ['合作社||138001|依玛乡4村', '供销社||138002', '机井||138003|依玛乡4村'],
    [
      ...['合作社||139001|依玛乡4村', '供销社||139002'],
      ...['机井||138003|依玛乡4村', '+机井||138004|依玛乡4村'],
    ],
  ],
  [
    'the next branch in a county, in an export that lacks one there of the same name, without the IDs',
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
