import { useSafeRouter } from '@/core/navigation/safeRouter';
import { Row, Section } from '@/ui';

const TOOLS = [
  { label: '数据备份和迁移', hint: '导出数据备份或迁移到其他设备', route: '/wifi-sync' },
  { label: '客户查重', hint: '按名称 / 手机号查询重复客户', route: '/customer-duplicate' },
  { label: '用户查询', hint: '查看所有用户录入的数据统计', route: '/user-query' },
  {
    label: '查看到期客户',
    hint: '续约到期 + 合同到期预警，页内可配置提醒天数',
    route: '/expiring-customers',
  },
];

export function ToolSection() {
  const router = useSafeRouter();
  return (
    <Section title="应用设置" icon="sliders" collapsible>
      {TOOLS.map(({ route, ...tool }) => (
        <Row key={route} {...tool} onPress={() => router.push(route)} />
      ))}
    </Section>
  );
}
