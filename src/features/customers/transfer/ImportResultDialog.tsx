import { ScrollView, StyleSheet, View } from 'react-native';

import {
  Button,
  CardDialog,
  colors,
  copyWithToast,
  hues,
  Icon,
  IconButton,
  iconSize,
  radius,
  space,
  Text,
} from '@/ui';

import type { CustomerImportResult } from './importing';

/** Number of lines that are rendered, since thousands may fail; "复制全部" copies all. */
const MOST_SHOWN = 200;

const MOST_WORDS = 20;

const ADVICE = [
  '修改方案：',
  '1. 点击「复制全部」复制错误信息',
  '2. 打开 Excel 文件，定位到对应行',
  '3. 根据错误提示修正数据',
  '常见问题：',
  '• 缺少必填字段（门头名称/联系人）',
  '• 电话号码格式错误（需为11位手机号）',
  '• 列名与模板不一致，请使用标准模板',
];

export function ImportResultDialog({
  successCount,
  errorCount,
  errors,
  reason,
  isInDoubt = false,
  completedCount = 0,
  skippedCount = 0,
  differing = [],
  unknownStatuses = [],
  unnamedCount = 0,
  unread = [],
  unreadSheets = [],
  onClose,
}: CustomerImportResult & { onClose: () => void }) {
  const isAllThere = skippedCount > 0 && errorCount === 0;
  const isDone = successCount + completedCount > 0 || isAllThere;
  const words = [...new Set(unknownStatuses)];
  const lines = [
    successCount > 0 && `成功导入 ${successCount} 条客户数据`,
    isInDoubt && '未收到服务器应答，可能已导入。请在列表中核对，或重新导入：已有的不会重复',
    !isDone && !isInDoubt && `没有成功导入任何数据${reason ? `（${reason}）` : ''}`,
    unreadSheets.length > 0 && `只导入了第一个工作表，未导入：${unreadSheets.join('、')}`,
    unread.length > 0 && `未导入的列（模板中没有）：${unread.join('、')}`,
    completedCount > 0 && `${completedCount} 条已存在，只补充了空缺内容`,
    skippedCount > 0 && `${skippedCount} 条已存在，未作改动`,
    unnamedCount > 0 && `${unnamedCount} 行没有客户名称，未导入`,
    unknownStatuses.length > 0 &&
      `${unknownStatuses.length} 个客户的状态无法识别，已设为“待跟进”：${words.slice(0, MOST_WORDS).join('、')}`,
  ];
  return (
    <CardDialog onClose={onClose} buttons={[{ label: '确定', onPress: onClose }]}>
      <View style={styles.result}>
        <Icon
          name={isDone ? 'circle-check' : isInDoubt ? 'triangle-exclamation' : 'circle-xmark'}
          size={iconSize.empty}
          color={hues[isDone ? 'success' : isInDoubt ? 'warning' : 'danger'].bright}
        />
        <Text variant="title" role="heading">
          {isDone ? '导入完成' : isInDoubt ? '导入中断' : '导入失败'}
        </Text>
        {lines.map(
          (line) =>
            line && (
              <Text key={line} color={colors.textSecondary} align="center">
                {line}
              </Text>
            ),
        )}
      </View>
      {differing.length > 0 && (
        <LineBox
          title={`${differing.length} 条与已有客户不同：`}
          note="已按已有客户处理，原内容未改。更正请在客户资料中修改，新客户请手动新建。"
          lines={differing}
          tone="warning"
        />
      )}
      {errorCount > 0 && (
        <>
          <LineBox
            title={`${errorCount} 条导入失败：`}
            lines={errors}
            tone="danger"
            copied="已复制所有错误信息"
          />
          <View style={[styles.box, styles.advice]}>
            {ADVICE.map((line) => (
              <Text key={line} variant="small" strong={line.endsWith('：')} color={hues.warning.strong}>
                {line}
              </Text>
            ))}
          </View>
        </>
      )}
    </CardDialog>
  );
}

interface LineBoxProps {
  title: string;
  note?: string;
  lines: readonly string[];
  tone: 'danger' | 'warning';
  /** Message after copying all lines. */
  copied?: string;
}

/** Lines of the file that need attention, to be copied one by one or all together. */
function LineBox({ title, note, lines, tone, copied }: LineBoxProps) {
  const { strong, tint } = hues[tone];
  return (
    <View style={[styles.box, { backgroundColor: tint }]}>
      <View style={styles.row}>
        <Text strong color={strong} style={styles.text}>
          {title}
        </Text>
        <Button
          label="复制全部"
          kind="text"
          tone={tone}
          small
          onPress={() => copyWithToast(lines.join('\n'), copied)}
        />
      </View>
      {note && (
        <Text variant="small" color={strong}>
          {note}
        </Text>
      )}
      <ScrollView style={styles.list} contentContainerStyle={styles.lines} nestedScrollEnabled>
        {lines.slice(0, MOST_SHOWN).map((line, index) => (
          <View key={index} style={styles.row}>
            <Text variant="small" color={strong} style={styles.text}>
              {line}
            </Text>
            <IconButton icon="copy" label="复制" tone={tone} size={14} onPress={() => copyWithToast(line)} />
          </View>
        ))}
      </ScrollView>
    </View>
  );
}

const LIST_HEIGHT = 180;

const styles = StyleSheet.create({
  result: { alignItems: 'center', gap: space.s },
  box: { padding: space.m, borderRadius: radius.field, gap: space.s },
  advice: { gap: 2, backgroundColor: hues.warning.tint },
  list: { maxHeight: LIST_HEIGHT },
  lines: { gap: space.s },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  text: { flex: 1 },
});
