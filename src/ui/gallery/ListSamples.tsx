import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  Badge,
  colors,
  CountBadge,
  EmptyState,
  hues,
  IconButton,
  ListCard,
  Loading,
  PickList,
  Row,
  Section,
  SelectionBar,
  space,
  Text,
  Timeline,
} from '@/ui';

const people = [
  { value: '1', label: '张三', detail: '喀什一组 · 128 个客户' },
  { value: '2', label: '李四', detail: '和田二组' },
  { value: '3', label: '王五', detail: '已停用' },
];

export function ListSamples() {
  const [selected, setSelected] = useState(['1']);
  const [person, setPerson] = useState(['1']);
  const all = selected.length === 2;
  const toggle = (id: string) =>
    setSelected(selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);
  return (
    <>
      <SelectionBar
        marks={[{ label: '全选', checked: all, onPress: () => setSelected(all ? [] : ['1', '2']) }]}
        count={`已选 ${selected.length} 项`}
        actions={[
          { label: '导出', icon: 'download' },
          { label: '转移', icon: 'user-plus' },
          { label: '删除', icon: 'trash-can', tone: 'danger' },
        ]}
      />
      <ListCard onPress={() => {}} onLongPress={() => {}} stripe={hues.primary.bright}>
        <CardText />
      </ListCard>
      {['1', '2'].map((id) => (
        <ListCard key={id} selected={selected.includes(id)} onPress={() => toggle(id)}>
          <CardText />
        </ListCard>
      ))}
      <ListCard tone="warning">
        <Text variant="emphasis">已签约的重复客户</Text>
      </ListCard>
      <Section
        title="联系人"
        icon="address-card"
        right={<IconButton icon="pen" label="编辑" onPress={() => {}} />}
      >
        <Row label="联系人" value="张经理" icon="user" />
        <Row
          label="电话"
          value="13800138000"
          icon="phone"
          onValuePress={() => {}}
          right={
            <IconButton icon="phone" label="拨打" kind="soft" tone="primary" size={16} onPress={() => {}} />
          }
        />
        <Row
          label="地址"
          value="新疆维吾尔自治区喀什地区疏勒县某某路某某小区 1 号楼底商"
          icon="location-dot"
        />
        <Row label="法人" value="" />
      </Section>
      <Section>
        <Row label="我的客户" icon="users" onPress={() => {}} />
        <Row label="消息中心" icon="bell" right={<CountBadge count={3} />} onPress={() => {}} />
        <Row label="关于" icon="circle-info" value="1.0.0" onPress={() => {}} />
      </Section>
      <Section title="高级设置" icon="gear" collapsible>
        <Row label="清空本地数据" onPress={() => {}} />
      </Section>
      <Section title="人员" icon="user-tag">
        <PickList inline items={people} selected={person} onChange={setPerson} />
      </Section>
      <Timeline
        entries={[
          {
            key: '1',
            icon: 'person-walking',
            color: hues.success.bright,
            content: (
              <ListCard>
                <CardText />
              </ListCard>
            ),
          },
          { key: '2', icon: 'phone', content: <Text>电话拜访：未接通</Text> },
          { key: '3', color: colors.disabled, content: <Text color={colors.textMuted}>录入客户</Text> },
        ]}
      />
      <EmptyState
        title="暂无客户数据"
        hint="点右下角的加号新建"
        action={{ label: '新建客户', icon: 'plus' }}
      />
      <Loading />
      <Loading size="small" text="正在刷新…" />
    </>
  );
}

function CardText() {
  return (
    <>
      <View style={styles.line}>
        <Text variant="emphasis" numberOfLines={2} style={styles.name}>
          喀什某某国际大酒店管理有限责任公司
        </Text>
        <Badge label="有意向" bg="#FEF9C3" text="#CA8A04" />
      </View>
      <Text numberOfLines={2}>疏勒县 · 某某路 1 号</Text>
      <Text variant="small" color={colors.textSecondary}>
        月用电量: 20万度 · 酒店
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: space.s },
  name: { flex: 1 },
});
