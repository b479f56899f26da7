/** Finds the names of people and businesses in a chat message, and leaves out words that only look like one. */

const HAN = '\\u4e00-\\u9fa5';

// People

const SURNAMES =
  '王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭曾肖萧田董袁潘蒋蔡余杜叶程苏魏吕丁沈任姚卢' +
  '姜崔钟谭陆汪范金石廖贾夏韦付傅方白邹孟熊秦邱江尹薛闫阎段雷侯龙史陶黎贺顾毛郝龚邵万钱严覃武戴莫孔汤温康施牛洪';
/** First characters of Uyghur and Kazakh names as written in Chinese. */
const FIRST_SYLLABLES = '阿艾买麦吐图木穆努热玛帕祖依伊卡凯库亚迪塔萨赛沙莎肉茹吾乌哈海尼巴古夏米孜';
/** Characters that occur in places and sentences, but not in personal names. */
const FOREIGN = '店铺厅馆厂场城楼院校所局司社站园区县市镇乡村庄扎吧里边上下家人的了在是不没有说们我你他她';
const PART = `(?:(?![${FOREIGN}])[${HAN}])`;
const DOT = '[·•・]';
const PERSON = `(?:[${FIRST_SYLLABLES}]${PART}{1,7}?(?:${DOT}${PART}{2,8}?)?|[${SURNAMES}]${PART}{0,2}?)`;
/** Where a name can begin: at the start of a run of characters, or behind one of these. */
const START = `(?:(?<![${HAN}])|(?<=[见到找和跟与给是叫问系访约让请陪了的天午周店厅馆厂司院校县市区]))`;
/** Ordinary words that begin like a name. */
const NO_PERSON = /周[一二三四五六日天末]|马上|方便|许多|高兴|白天|任何|何时|谢谢|和田|江苏|江西/g;

const POSTS = '总经理|经理|老板|领导|书记|院长|副?校长|主任|会计|财务';
const TITLES = `${POSTS}|总(?![部共量计表])|先生|女士`;
const END = `(?:(?![${HAN}]|${DOT})|(?=电话|手机|微信|号码|${TITLES}))`;

const TITLED = new RegExp(`${START}(${PERSON})(${TITLES})`);
const BEHIND_TITLE = new RegExp(`(?:${POSTS})[是叫:：]\\s*(${PERSON})${END}`);

/** Returns the name that follows a label. After a colon, any text counts as a name. */
function labelled(text: string, labels: string): string | undefined {
  const given = new RegExp(`(?:${labels})\\s*[:：]\\s*([${HAN}]{2,}?(?:${DOT}[${HAN}]+?)*)${END}`);
  const likely = new RegExp(`(?:${labels})[是叫\\s]*(${PERSON})${END}`);
  return (given.exec(text) ?? likely.exec(text))?.[1];
}

/** Returns the name before a title: "王小明" for 王小明经理. A mere surname keeps its title: "张经理". */
function titled(text: string): string | undefined {
  const [whole, name = ''] = TITLED.exec(text) ?? [];
  return name.length === 1 ? whole : name || undefined;
}

export function contactIn(message: string): string | undefined {
  const text = message.replace(NO_PERSON, ' ');
  return labelled(text, '对接人|联系人|负责人') ?? titled(text) ?? BEHIND_TITLE.exec(text)?.[1];
}

export const legalPersonIn = (message: string): string | undefined =>
  labelled(message, '法定代表人|法人代表|法人');

// Businesses

/** Matches from the start of a run of characters. Trying only there keeps long chats fast. */
const nameEnding = (keywords: string, characters = HAN) =>
  new RegExp(`(?<![${characters}])[${characters}]+(?:${keywords})`);

const ORGANISATIONS = [
  '合作社',
  '人民政府|乡政府|镇政府|村委会',
  '医院|卫生院|诊所',
  '学校|幼儿园|小学|中学',
];
const SHOPS = [
  '餐厅|饭店|酒楼|饭庄|食堂',
  '酒店|宾馆|旅馆|招待所|民宿',
  '美食馆|美食城|小吃店|快餐店|面馆|火锅店|烧烤店',
  '俱乐部|会所|娱乐城|KTV|网吧',
  '超市|商店|商行|小卖部|便利店',
  `工厂|(?!工)[${HAN}]厂|作坊|加工`,
  `[${HAN}][店铺馆坊]|[银车洋粮药]行`,
];

const DAY = '(?:[今昨明后]天|(?:周|星期|礼拜)[一二三四五六日天末]|[上下中]午|[早晚]上)';
/**
 * Matches a time or date, or what follows its digits, since a name is searched for only among Chinese
 * characters: 点半 in 3点半去, 号 in 30号去.
 */
const CLOCK = '[一二两三四五六七八九十]{0,3}[点时日号](?:半|钟|[一三]刻)?';
/** Matches what a sentence says before the name. */
const BEFORE_NAME = new RegExp(
  '^.*(?:[去到来见]了|拜访了?|联系了?|路过|一趟)|' +
    `^(?:.*${DAY})?(?:${CLOCK})?约?[在去到]|^(?:今天|昨天|上午|下午|刚才?)从?`,
);
/** Matches mentions of a business without its name: 其他公司, 老板不在店里, 一家酒店. */
const NAMELESS = new RegExp(
  '[的了吗让]|不在|没|说|老板|其他|其它|别的|[我你他她咱]们|竞品|[供售用]电|国网|[这那哪]家|那边|有[个家]|^.$|' +
    `^(?:[在去到来找开回给是有跟和总分大小老新一个家这那本])*(?:公司|集团|企业|${[...ORGANISATIONS, ...SHOPS].join('|')})$`,
);

function businessIn(text: string, patterns: readonly RegExp[]): string | undefined {
  const names = patterns.map((pattern) => pattern.exec(text)?.[0].replace(BEFORE_NAME, ''));
  return names.find((name) => name && !NAMELESS.test(name));
}

const COMPANY = nameEnding('公司|集团|企业', `${HAN}A-Za-z()（）`);
const NAMES_OF_ORGANISATIONS = [COMPANY, ...ORGANISATIONS.map((words) => nameEnding(words))];
const NAMES_OF_SHOPS = SHOPS.map((words) => nameEnding(words));

/** Finds a company, office, clinic or school, which is registered under this name. */
export const organisationIn = (text: string): string | undefined => businessIn(text, NAMES_OF_ORGANISATIONS);
export const shopIn = (text: string): string | undefined => businessIn(text, NAMES_OF_SHOPS);
