import { useSafeRouter } from '@/core/navigation/safeRouter';
import { hues, type IconName, Row, Section, type Tone } from '@/ui';

interface Shortcut {
  label: string;
  hint: string;
  icon: IconName;
  tone: Tone;
  /** Missing when the offline edition doesn't have the screen. */
  path?: string;
  /** Path in the network edition, if it differs. */
  networkPath?: string;
}

const SHORTCUTS: Shortcut[] = [
  {
    label: '线索客户名单',
    hint: '管理线索客户、拜访跟进、拨打状态',
    icon: 'phone',
    tone: 'primary',
    path: '/outcall-list',
  },
  {
    label: '客户查重',
    hint: '输入简称或公司全名，检索重复客户',
    icon: 'magnifying-glass',
    tone: 'cyan',
    path: '/customer-duplicate?from=/stats',
    networkPath: '/network/customer-duplicate?from=/network/stats',
  },
  {
    label: '油费记录',
    hint: '双人共用车辆开车油费记录',
    icon: 'gas-pump',
    tone: 'orange',
    path: '/fuel-cost',
  },
  {
    label: '客户路线图',
    hint: '录入名单 · 地图打点 · 一键导航 · 真实驾车距离',
    icon: 'route',
    tone: 'success',
    path: '/temp-customer-route?from=/stats',
    networkPath: '/network/temp-customer-route?from=/network/stats',
  },
  {
    label: '业绩排行榜',
    hint: '本周 / 本月 / 本季 / 本年 · 人员 · 团队 · 小组',
    icon: 'trophy',
    tone: 'warning',
    networkPath: '/network/ranking?from=/network/stats',
  },
  {
    label: '客户状态与类型统计',
    hint: '查看全部状态分布与客户类型占比',
    icon: 'chart-simple',
    tone: 'purple',
    path: '/customer-stats-detail',
  },
  {
    label: '公海',
    hint: '领取 / 退回公海客户 · 查看公海池',
    icon: 'users',
    tone: 'primary',
    networkPath: '/network/public-sea?from=/network/stats',
  },
];

/** Links to related screens. */
export function Shortcuts({ isNetwork }: { isNetwork: boolean }) {
  const router = useSafeRouter();
  return (
    <Section>
      {SHORTCUTS.map(({ path, networkPath = path, tone, ...entry }) => {
        const target = isNetwork ? networkPath : path;
        return target ? (
          <Row
            key={entry.label}
            {...entry}
            iconColor={hues[tone].bright}
            onPress={() => router.push(target)}
          />
        ) : null;
      })}
    </Section>
  );
}
