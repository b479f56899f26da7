import type { IconName } from '@/ui';

import type { ExportSwitch } from '../exportSettings';

export const CHOICE_ROWS = [
  {
    field: 'imageFormat',
    title: '图片格式',
    options: [
      { value: 'png', label: 'PNG' },
      { value: 'jpeg', label: 'JPG' },
    ],
  },
  {
    field: 'imageQuality',
    title: '图片质量',
    options: [
      { value: 'low', label: '低' },
      { value: 'medium', label: '中' },
      { value: 'high', label: '高' },
    ],
  },
  {
    field: 'imageSize',
    title: '图片尺寸',
    options: [
      { value: 'compact', label: '紧凑' },
      { value: 'standard', label: '标准' },
      { value: 'wide', label: '宽屏' },
    ],
  },
] as const;

type LabelledSwitch = readonly [field: ExportSwitch, label: string];

interface SwitchSection {
  title: string;
  icon: IconName;
  parent: LabelledSwitch;
  /** Shown while the parent is on. */
  groups: { name?: string; rows: LabelledSwitch[] }[];
}

export const SWITCH_SECTIONS: SwitchSection[] = [
  {
    title: '头部设置',
    icon: 'heading',
    parent: ['showHeader', '显示头部'],
    groups: [
      {
        rows: [
          ['showTitle', '显示标题'],
          ['showDateRange', '显示日期范围'],
        ],
      },
    ],
  },
  {
    title: '统计区域',
    icon: 'chart-column',
    parent: ['showStatsSection', '显示统计区域'],
    groups: [
      {
        rows: [
          ['showTotalCustomers', '拜访客户数'],
          ['showOnsiteVisits', '实地拜访次数'],
          ['showPhoneVisits', '电话拜访次数'],
          ['showPendingFollowup', '待跟进数量'],
          ['showSigned', '已签约数量'],
          ['showInterested', '有意向数量'],
          ['showNotInterested', '无意向数量'],
        ],
      },
    ],
  },
  {
    title: '客户详情',
    icon: 'users',
    parent: ['showCustomerDetails', '显示客户详情'],
    groups: [
      {
        name: '基本信息',
        rows: [
          ['showCustomerName', '客户名称'],
          ['showContactName', '联系人'],
          ['showPhone', '电话'],
          ['showAddress', '地址'],
        ],
      },
      {
        name: '拜访信息',
        rows: [
          ['showVisitType', '拜访类型'],
          ['showVisitTime', '拜访时间'],
          ['showVisitStatus', '拜访状态'],
          ['showVisitContent', '拜访内容'],
          ['showVisitNote', '备注'],
        ],
      },
      {
        name: '合同信息',
        rows: [
          ['showContractProcess', '合同进度'],
          ['showContractPrice', '合同价格'],
          ['showCompetitorName', '竞争对手'],
          ['showCompetitorPrice', '竞品价格'],
        ],
      },
      { name: '媒体', rows: [['showPhotos', '现场照片']] },
    ],
  },
  {
    title: '页脚设置',
    icon: 'circle-info',
    parent: ['showFooter', '显示页脚'],
    groups: [{ rows: [['showGeneratedBy', '显示生成信息']] }],
  },
];
