import { type Point } from './geo';

/** A company of the business registry. All of them are invented. */
export interface RegisteredCompany extends Partial<Point> {
  name: string;
  /** Known of the demo customers and leads only. */
  shopSign?: string;
  legalRepresentative: string;
  registeredCapital: string;
  registrationDate: string;
  registrationStatus: string;
  unifiedSocialCreditCode: string;
  registeredAddress: string;
  businessScope: string;
  contactPhone: string;
}

/** The companies that the map platform knows too. */
export const companies: readonly (RegisteredCompany & Point)[] = [
  {
    name: '喀什昆仑纺织有限公司',
    legalRepresentative: '阿迪力·买买提',
    registeredCapital: '5000万元人民币',
    registrationDate: '2014-06-18',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653101MAAY4CL126',
    registeredAddress: '新疆维吾尔自治区喀什地区喀什市世纪大道12号',
    businessScope: '棉纱、坯布的生产与销售',
    contactPhone: '0998-2550112',
    lng: 76.0122,
    lat: 39.4531,
  },
  {
    name: '喀什昆仑商贸有限公司',
    legalRepresentative: '刘建军',
    registeredCapital: '500万元人民币',
    registrationDate: '2017-03-02',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653101MA2TH3BJ3F',
    registeredAddress: '新疆维吾尔自治区喀什地区喀什市人民西路88号',
    businessScope: '日用百货、建材批发零售',
    contactPhone: '0998-2551368',
    lng: 75.9781,
    lat: 39.4703,
  },
  {
    name: '疏勒县昆仑农机有限责任公司',
    legalRepresentative: '吐尔逊·艾力',
    registeredCapital: '300万元人民币',
    registrationDate: '2019-09-27',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653122MA1XG61259',
    registeredAddress: '新疆维吾尔自治区喀什地区疏勒县巴仁路5号',
    businessScope: '农业机械销售与维修',
    contactPhone: '0998-6571120',
    lng: 76.0551,
    lat: 39.3962,
  },
  {
    name: '喀什古城酒店管理有限公司',
    legalRepresentative: '马燕',
    registeredCapital: '1000万元人民币',
    registrationDate: '2012-11-05',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653101MADD272H4R',
    registeredAddress: '新疆维吾尔自治区喀什地区喀什市解放北路31号',
    businessScope: '住宿、餐饮服务',
    contactPhone: '0998-2823366',
    lng: 75.9872,
    lat: 39.4744,
  },
  {
    name: '莎车县巴旦木食品有限公司',
    legalRepresentative: '热依汗·吐尔地',
    registeredCapital: '2000万元人民币',
    registrationDate: '2015-04-21',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653125MAD1TJ3Y9F',
    registeredAddress: '新疆维吾尔自治区喀什地区莎车县米夏路40号',
    businessScope: '坚果加工与销售',
    contactPhone: '0998-8512077',
    lng: 77.2394,
    lat: 38.4207,
  },
  {
    name: '叶城县核桃油脂有限公司',
    legalRepresentative: '韩志远',
    registeredCapital: '1500万元人民币',
    registrationDate: '2016-08-11',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653126MA7LLJY1XL',
    registeredAddress: '新疆维吾尔自治区喀什地区叶城县团结路16号',
    businessScope: '食用植物油生产',
    contactPhone: '0998-7284519',
    lng: 77.4205,
    lat: 37.8893,
  },
  {
    name: '巴楚县宏达水泥制品厂',
    legalRepresentative: '赵宏达',
    registeredCapital: '800万元人民币',
    registrationDate: '2010-05-30',
    registrationStatus: '注销',
    unifiedSocialCreditCode: '91653130MAJJC171X1',
    registeredAddress: '新疆维吾尔自治区喀什地区巴楚县友谊南路2号',
    businessScope: '水泥制品生产',
    contactPhone: '0998-6212408',
    lng: 78.5571,
    lat: 39.7782,
  },
  {
    name: '阿克苏天山棉业有限公司',
    legalRepresentative: '王树林',
    registeredCapital: '6000万元人民币',
    registrationDate: '2008-10-16',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91652901MAHU49D47U',
    registeredAddress: '新疆维吾尔自治区阿克苏地区阿克苏市乌喀东路66号',
    businessScope: '棉花收购、加工与销售',
    contactPhone: '0997-2136600',
    lng: 80.2811,
    lat: 41.1592,
  },
  {
    name: '阿克苏绿洲物业服务有限公司',
    legalRepresentative: '陈丽',
    registeredCapital: '200万元人民币',
    registrationDate: '2018-01-09',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91652901MAH3J9HT4E',
    registeredAddress: '新疆维吾尔自治区阿克苏地区阿克苏市南大街7号',
    businessScope: '物业管理服务',
    contactPhone: '0997-2128835',
    lng: 80.2598,
    lat: 41.1647,
  },
  {
    name: '库车龟兹化工有限责任公司',
    legalRepresentative: '李国强',
    registeredCapital: '12000万元人民币',
    registrationDate: '2011-07-22',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91652902MAM53JJL21',
    registeredAddress: '新疆维吾尔自治区阿克苏地区库车市经济开发区幸福路1号',
    businessScope: '化肥生产与销售',
    contactPhone: '0997-7122901',
    lng: 82.9317,
    lat: 41.7328,
  },
  {
    name: '温宿县金穗面粉有限公司',
    legalRepresentative: '周新民',
    registeredCapital: '600万元人民币',
    registrationDate: '2013-02-25',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91652922MA6B3HN23J',
    registeredAddress: '新疆维吾尔自治区阿克苏地区温宿县托乎拉路9号',
    businessScope: '小麦粉生产与销售',
    contactPhone: '0997-4533027',
    lng: 80.2477,
    lat: 41.2701,
  },
  {
    name: '和田玉都购物中心有限公司',
    legalRepresentative: '买买提明·肉孜',
    registeredCapital: '3000万元人民币',
    registrationDate: '2016-12-08',
    registrationStatus: '存续',
    unifiedSocialCreditCode: '91653201MAJ1K6FM36',
    registeredAddress: '新疆维吾尔自治区和田地区和田市北京西路100号',
    businessScope: '商场经营与场地出租',
    contactPhone: '0903-2022718',
    lng: 79.9082,
    lat: 37.1164,
  },
];

/** All companies that can be looked up, by name. */
const registry = new Map<string, RegisteredCompany>(companies.map((company) => [company.name, company]));

/** Adds a company to those that can be looked up, or replaces the one with the same name. */
export const register = (company: RegisteredCompany) => void registry.set(company.name, company);

/** Returns the companies whose name or shop sign contains the text, an exact match first. */
export function findCompanies(text: string, most = 10): RegisteredCompany[] {
  const wanted = text.trim();
  const isExact = ({ name, shopSign }: RegisteredCompany) => Number([name, shopSign].includes(wanted));
  return [...registry.values()]
    .filter(({ name, shopSign }) => wanted && (name.includes(wanted) || shopSign?.includes(wanted)))
    .sort((a, b) => isExact(b) - isExact(a))
    .slice(0, most);
}
