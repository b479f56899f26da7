/** Without a Chinese type named, the browser asks the system for one at every character that is new to it. */
export const systemFont: { fontFamily?: string } = {
  fontFamily: 'System, "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei"',
};
