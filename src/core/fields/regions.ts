/** The sales territory: prefecture-level areas and, in each, its counties, cities and districts. */
export const REGION_TREE: readonly { name: string; subRegions: readonly string[] }[] = [
  {
    name: '喀什地区',
    subRegions: [
      '喀什市',
      '疏附县',
      '疏勒县',
      '英吉沙县',
      '泽普县',
      '莎车县',
      '叶城县',
      '麦盖提县',
      '岳普湖县',
      '伽师县',
      '巴楚县',
      '塔什库尔干塔吉克自治县',
    ],
  },
  {
    name: '和田地区',
    subRegions: ['和田市', '和田县', '墨玉县', '皮山县', '洛浦县', '策勒县', '于田县', '民丰县'],
  },
  {
    name: '阿克苏地区',
    subRegions: [
      '阿克苏市',
      '温宿县',
      '库车市',
      '沙雅县',
      '新和县',
      '拜城县',
      '乌什县',
      '阿瓦提县',
      '柯坪县',
    ],
  },
  { name: '克孜勒苏柯尔克孜自治州', subRegions: ['阿图什市', '阿克陶县', '阿合奇县', '乌恰县'] },
  {
    name: '巴音郭楞蒙古自治州',
    subRegions: [
      '库尔勒市',
      '轮台县',
      '尉犁县',
      '若羌县',
      '且末县',
      '焉耆回族自治县',
      '和静县',
      '和硕县',
      '博湖县',
    ],
  },
  {
    name: '伊犁哈萨克自治州',
    subRegions: [
      '伊宁市',
      '奎屯市',
      '霍尔果斯市',
      '伊宁县',
      '察布查尔锡伯自治县',
      '霍城县',
      '巩留县',
      '新源县',
      '昭苏县',
      '特克斯县',
      '尼勒克县',
    ],
  },
  {
    name: '塔城地区',
    subRegions: ['塔城市', '乌苏市', '沙湾市', '额敏县', '托里县', '裕民县', '和布克赛尔蒙古自治县'],
  },
  {
    name: '阿勒泰地区',
    subRegions: ['阿勒泰市', '布尔津县', '富蕴县', '福海县', '哈巴河县', '青河县', '吉木乃县'],
  },
  { name: '吐鲁番市', subRegions: ['高昌区', '鄯善县', '托克逊县'] },
  { name: '哈密市', subRegions: ['伊州区', '巴里坤哈萨克自治县', '伊吾县'] },
  {
    name: '昌吉回族自治州',
    subRegions: ['昌吉市', '阜康市', '呼图壁县', '玛纳斯县', '奇台县', '吉木萨尔县', '木垒哈萨克自治县'],
  },
  {
    name: '乌鲁木齐市',
    subRegions: ['天山区', '沙依巴克区', '新市区', '水磨沟区', '头屯河区', '米东区', '乌鲁木齐县'],
  },
  { name: '克拉玛依市', subRegions: ['克拉玛依区', '独山子区', '白碱滩区', '乌尔禾区'] },
  { name: '博尔塔拉蒙古自治州', subRegions: ['博乐市', '阿拉山口市', '精河县', '温泉县'] },
  { name: '其他地区', subRegions: ['其他'] },
];

export const TOP_REGIONS: readonly string[] = REGION_TREE.map(({ name }) => name);

export const subRegionsOf = (top: string): readonly string[] =>
  REGION_TREE.find(({ name }) => name === top)?.subRegions ?? [];

/** Label of the option for typing another region. */
export const REGION_CUSTOM = '自定义';

const regionOf = (text: string) =>
  REGION_TREE.find(({ name, subRegions }) => text.startsWith(name) || subRegions.includes(text));

/**
 * Returns the top-level region of a stored region text; an empty string for a typed one. The stored text is
 * empty, a top-level region, one directly followed by its sub-region, or whatever was typed.
 */
export const guessTopRegion = (text: string): string => regionOf(text.trim())?.name ?? '';

/** Returns the sub-region of a stored region text, or a typed region itself. */
export function guessSubRegion(text: string): string {
  const wanted = text.trim();
  const region = regionOf(wanted);
  return region ? (region.subRegions.find((name) => wanted.endsWith(name)) ?? '') : wanted;
}
