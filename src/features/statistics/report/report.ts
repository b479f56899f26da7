import { chineseDateWithWeekday } from '@/core/lib/dateText';
import type { IconName } from '@/ui/basics/Icon';

import type { Figures } from '../counting/figures';
import { getPeriodLabel, rangeText } from '../counting/periods';
import { COUNTED_STATUSES, type StatusKey } from '../counting/statusStats';
import type { CustomerVisitGroup } from '../counting/visitRows';
import type { ExportSwitch } from '../settings/exportSettings';
import { type ExportTemplateTheme, TEMPLATE_THEMES } from '../settings/templateThemes';

/**
 * Content of the report image, after applying the share and export settings. Blocks that are turned off are
 * null.
 */
export interface Report {
  theme: ExportTemplateTheme;
  /** Names of the people whose work it is; empty when it is the user's own. */
  people: string;
  /** Texts that are turned off are empty. */
  header: { title: string; dateLine: string } | null;
  stats: { headline: HeadlineFigure[]; statuses: ReportFigure[] } | null;
  cards: ReportCard[] | null;
  footer: string | null;
}

interface Mark {
  icon: IconName;
  color: string;
}

export interface ReportFigure extends Mark {
  label: string;
  value: number;
}

export interface HeadlineFigure extends ReportFigure {
  /** Label in the second row, where `isThemed` figures take the theme's colours. */
  shortLabel: string;
  isThemed?: boolean;
}

export interface DetailRow {
  label: string;
  value: string;
  mark?: Mark;
}

export interface ReportCard {
  id: string;
  head: { name: string; badge: (Mark & { label: string; bg: string }) | null } | null;
  details: DetailRow[];
  contract: DetailRow[] | null;
}

const ONSITE: Mark = { icon: 'car', color: '#10b981' };
const PHONE: Mark = { icon: 'phone', color: '#8b5cf6' };

/** Tiles that count visits by their result, not customers by their current status. */
const STATUS_TILES: (Mark & { label: string; key: StatusKey; switch?: ExportSwitch })[] = [
  { label: '待跟进', icon: 'clock', color: '#ea580c', key: 'pending', switch: 'showPendingFollowup' },
  { label: '我方已签约', icon: 'circle-check', color: '#16a34a', key: 'signed', switch: 'showSigned' },
  { label: '有意向', icon: 'lightbulb', color: '#2563eb', key: 'interested', switch: 'showInterested' },
  {
    label: '无意向',
    icon: 'circle-xmark',
    color: '#dc2626',
    key: 'notInterested',
    switch: 'showNotInterested',
  },
  { label: '竞品签约', icon: 'circle-xmark', color: '#ef4444', key: 'competitor' },
  { label: '到期未续约', icon: 'clock', color: '#fa8c16', key: 'expired' },
];

const BADGES: (Mark & { bg: string; statuses: string[] })[] = [
  { statuses: ['已签约', '我方已签约'], bg: '#dcfce7', icon: 'circle-check', color: '#166534' },
  { statuses: ['有意向', '跟进中'], bg: '#dbeafe', icon: 'lightbulb', color: '#1e40af' },
  { statuses: ['无意向', '竞品签约'], bg: '#fee2e2', icon: 'circle-xmark', color: '#991b1b' },
  { statuses: ['到期未续约'], bg: '#fef3c7', icon: 'clock', color: '#92400e' },
];
const OTHER_BADGE = { bg: '#f3f4f6', icon: 'clock', color: '#92400e' } as const;

const shown = <Item>(items: (Item | false)[]) => items.filter((item): item is Item => item !== false);

export function reportOf(figures: Figures, people: string): Report {
  const { span, groups, shareSettings: share, exportSettings: picture } = figures;
  const dateLine = `${getPeriodLabel(span.period)} ${rangeText(span, chineseDateWithWeekday)}`;
  const header = {
    title: picture.showTitle ? share.title : '',
    dateLine: picture.showDateRange ? dateLine : '',
  };
  return {
    theme: TEMPLATE_THEMES[picture.template],
    people,
    header: picture.showHeader ? header : null,
    stats: share.showSummary && picture.showStatsSection ? statsOf(figures) : null,
    cards: picture.showCustomerDetails ? groups.map((group) => cardOf(group, figures)) : null,
    footer: share.showFooter && picture.showFooter && picture.showGeneratedBy ? share.footerText : null,
  };
}

function statsOf({ groups, totals, exportSettings: picture }: Figures): Report['stats'] {
  const results = groups.flatMap(({ visits }) => visits.map(({ status }) => status));
  const countOf = (words: readonly string[]) => results.filter((result) => words.includes(result)).length;
  const customers = { icon: 'building', color: '#3b82f6', isThemed: true, value: groups.length } as const;
  return {
    headline: shown<HeadlineFigure>([
      picture.showTotalCustomers && { ...customers, label: '拜访客户', shortLabel: '拜访' },
      picture.showOnsiteVisits && { ...ONSITE, label: '实地', shortLabel: '实地', value: totals.onsiteTotal },
      picture.showPhoneVisits && { ...PHONE, label: '电话', shortLabel: '电话', value: totals.phoneTotal },
    ]),
    statuses: STATUS_TILES.filter((tile) => !tile.switch || picture[tile.switch]).map(
      ({ label, icon, color, key }) => ({
        label,
        icon,
        color,
        value: countOf([label, ...COUNTED_STATUSES[key]]),
      }),
    ),
  };
}

function cardOf(
  group: CustomerVisitGroup,
  { shareSettings: share, exportSettings: picture }: Figures,
): ReportCard {
  const [first] = group.visits;
  const status = picture.showVisitStatus ? first.customer_status : '';
  const look = BADGES.find(({ statuses }) => statuses.includes(status)) ?? OTHER_BADGE;
  const head = { name: group.shop_sign_name, badge: status ? { ...look, label: status } : null };
  const row = (isOn: boolean, label: string, value: string, mark?: Mark) =>
    isOn && value !== '' && { label, value, mark };
  const typeMark = first.kind === 'onsite' ? ONSITE : PHONE;
  const contract = shown<DetailRow>([
    row(picture.showContractProcess, '合同进度：', first.contract_process),
    row(picture.showContractPrice, '合同价格：', first.contract_price),
    row(picture.showCompetitorName, '竞争对手：', first.competitor_name),
  ]);
  return {
    id: group.customer_id,
    head: share.showCustomerName && picture.showCustomerName ? head : null,
    details: shown<DetailRow>([
      row(share.showContactName && picture.showContactName, '联系人：', first.contact_name),
      row(share.showPhone && picture.showPhone, '电话：', first.phone),
      row(share.showVisitType && picture.showVisitType, '拜访类型：', first.visit_type, typeMark),
      row(share.showVisitContent && picture.showVisitContent, '拜访内容：', first.content),
      row(share.showNotes && picture.showVisitNote, '备注：', first.note),
    ]),
    contract: share.showContractInfo ? contract : null,
  };
}
