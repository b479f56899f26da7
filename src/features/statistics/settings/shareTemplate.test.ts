import { expect, it } from 'vitest';

import { fillShareTemplate, type GlobalValues } from './shareTemplate';

const globals = { '@拜访客户数': '2个', '@电话拜访数': '1次', '@分享人': '$&@序号@页脚内容' } as GlobalValues;
const two = [
  { '@序号': '1', '@客户名字': '甲', '@电话': '138', '@备注': '再访' },
  { '@序号': '2', '@客户名字': '乙$&@电话', '@电话': '139' },
];

it.each([
  [
    'text with only global variables appears once',
    '共@拜访客户数，@电话拜访数 @别的',
    two,
    '共2个，1次 @别的',
  ],
  [
    'the lines from the first to the last customer variable repeat',
    '头\n@序号\n--\n@备注。\n尾\n',
    two,
    '头\n1\n--\n再访。\n2\n--\n。\n尾\n',
  ],
  ['variables need no space after them', '@电话号码@电话拜访数', two, '138号码1次\n139号码1次'],
  ['without customers, their variables are removed', '头\n@序号、@客户名字\n@页脚内容完', [], '头\n、\n\n完'],
  [
    'the footer fills in only global variables',
    '@序号@页脚内容@拜访客户数@序号@页脚内容',
    two,
    '1\n2\n2个@序号@页脚内容',
  ],
  ['a template may have only a footer', '@页脚内容完', two, '\n完'],
  [
    'variables within inserted values stay as they are',
    '@分享人\n@客户名字',
    two,
    '$&@序号@页脚内容\n甲\n乙$&@电话',
  ],
])('filling a share template: %s', (_, template, customers, text) => {
  expect(fillShareTemplate(template, globals, customers)).toBe(text);
});
