export const DEFAULT_SHARE_TEMPLATE = [
  '工作统计',
  '今日统计',
  '拜访客户：0个\n实地：0次\n电话：0次',
  '待跟进：0个\n已签约：0个\n有意向：0个\n无意向：0个',
  '客户拜访详情',
  '（编辑此文本自定义分享内容，点击 @ 按钮插入变量）',
].join('\n\n');

/** At the end, on a line of its own. */
export const withVariable = (text: string, variable: string): string =>
  `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${variable}\n`;

/** By their look alone: a word after "@" is marked although it may name no variable. */
export const markedRuns = (text: string): { text: string; isVariable: boolean }[] =>
  text.split(/(@[^\s@]+)/).map((run, index) => ({ text: run, isVariable: index % 2 === 1 }));
