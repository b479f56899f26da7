import { StyleSheet, View } from 'react-native';
import {
  Avatar,
  Badge,
  CountBadge,
  decisionColors,
  expiryColors,
  hues,
  Icon,
  radius,
  ScreenHeader,
  Section,
  space,
  taskStatusColors,
  Text,
  textStyles,
  type HeaderAction,
  type TextVariant,
  type Tone,
} from '@/ui';

const variants = Object.keys(textStyles) as TextVariant[];
const tones = Object.keys(hues) as Tone[];

const headerActions: HeaderAction[] = [
  { label: '日历', icon: 'calendar-days', onPress: () => {} },
  { label: '消息', icon: 'bell', onPress: () => {} },
  { label: '新建', icon: 'plus', onPress: () => {} },
  { label: '清理', icon: 'trash-can', onPress: () => {} },
  { label: '设置', icon: 'gear', onPress: () => {} },
];

export function TokenSamples() {
  return (
    <>
      <ScreenHeader
        title="编辑客户"
        onBack={() => {}}
        actions={[{ label: '保存', onPress: () => {}, disabled: true }]}
      />
      <ScreenHeader title="消息中心" onBack={() => {}} actions={headerActions.slice(0, 3)} />
      <ScreenHeader title="我的提醒" onBack={() => {}} actions={headerActions} />
      <ScreenHeader title="拨打统计" tone="blue" onBack={() => {}} actions={headerActions.slice(0, 1)} />
      <Section title="文字" icon="pen">
        {variants.map((variant) => (
          <Text key={variant} variant={variant}>
            {variant} 喀什某某酒店 13800138000
          </Text>
        ))}
      </Section>
      <Section title="颜色" icon="image">
        {tones.map((tone) => (
          <View key={tone} style={[styles.hue, { backgroundColor: hues[tone].tint }]}>
            <Icon name="circle-info" color={hues[tone].bright} />
            <Text color={hues[tone].strong} style={styles.grow}>
              {tone}
            </Text>
            <View style={[styles.swatch, { backgroundColor: hues[tone].bright }]} />
            <View style={[styles.swatch, { backgroundColor: hues[tone].strong }]} />
          </View>
        ))}
      </Section>
      <Section title="标记" icon="tag">
        <View style={styles.row}>
          <Badge label="待处理" {...taskStatusColors.waiting} />
          <Badge label="已过期" {...taskStatusColors.over} icon="clock" />
          <Badge label="已完成" {...taskStatusColors.done} />
          <Badge label="已取消" {...taskStatusColors.cancelled} />
          <Badge label="已通过" {...decisionColors.yes} icon="circle-check" />
          {[-3, 2, 6, 20, 90].map((days) => (
            <Badge key={days} label={`${days}天`} {...expiryColors(days)} />
          ))}
        </View>
        <View style={styles.row}>
          <CountBadge count={3} />
          <CountBadge count={42} />
          <CountBadge count={128} />
          <Avatar name="张三" size={56} />
          <Avatar name="wang" />
          <Avatar name="" size={32} />
          <Icon name="walking" />
          <Icon name="sticky-note" />
        </View>
      </Section>
    </>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: space.s,
    paddingVertical: space.s,
  },
  hue: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    padding: space.s,
    borderRadius: radius.field,
  },
  grow: { flex: 1 },
  swatch: { width: 28, height: 28, borderRadius: radius.badge },
});
