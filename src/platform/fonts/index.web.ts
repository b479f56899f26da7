/** Names Chinese fonts, because the browser would otherwise ask the system for one at each new character. */
export const systemFont: { fontFamily?: string } = {
  fontFamily: 'System, "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei"',
};
