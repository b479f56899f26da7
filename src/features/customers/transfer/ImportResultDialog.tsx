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

/** Thousands of rows may fail at once; "复制全部" has them all. */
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

/** What an import has brought, and what of it has to be mended. */
export function ImportResultDialog({
  successCount,
  errorCount,
  errors,
  reason,
  completedCount = 0,
  skippedCount = 0,
  unknownStatuses = [],
  unnamedCount = 0,
  unread = [],
  onClose,
}: CustomerImportResult & { onClose: () => void }) {
  const isAllThere = skippedCount > 0 && errorCount === 0;
  const isDone = successCount + completedCount > 0 || isAllThere;
  const words = [...new Set(unknownStatuses)];
  const lines = [
    successCount > 0 && `成功导入 ${successCount} 条客户数据`,
    !isDone && `没有成功导入任何数据${reason ? `（${reason}）` : ''}`,
    unread.length > 0 && `未导入的列（模板中没有）：${unread.join('、')}`,
    completedCount > 0 && `${completedCount} 条已存在，已补充新内容`,
    skippedCount > 0 && `${skippedCount} 条已存在，未重复导入`,
    unnamedCount > 0 && `${unnamedCount} 行没有客户名称，未导入`,
    unknownStatuses.length > 0 &&
      `${unknownStatuses.length} 个客户的状态无法识别，已设为“待跟进”：${words.slice(0, MOST_WORDS).join('、')}`,
  ];
  return (
    <CardDialog onClose={onClose} buttons={[{ label: '确定', onPress: onClose }]}>
      <View style={styles.result}>
        <Icon
          name={isDone ? 'circle-check' : 'circle-xmark'}
          size={iconSize.empty}
          color={hues[isDone ? 'success' : 'danger'].bright}
        />
        <Text variant="title" role="heading">
          {isDone ? '导入完成' : '导入失败'}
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
      {errorCount > 0 && (
        <>
          <View style={[styles.box, styles.errors]}>
            <View style={styles.row}>
              <Text strong color={hues.danger.strong} style={styles.text}>
                {errorCount} 条导入失败：
              </Text>
              <Button
                label="复制全部"
                kind="text"
                tone="danger"
                small
                onPress={() => copyWithToast(errors.join('\n'), '已复制所有错误信息')}
              />
            </View>
            <ScrollView style={styles.list} nestedScrollEnabled>
              {errors.slice(0, MOST_SHOWN).map((error, index) => (
                <View key={index} style={styles.row}>
                  <Text variant="small" color={hues.danger.strong} style={styles.text}>
                    {error}
                  </Text>
                  <IconButton
                    icon="copy"
                    label="复制"
                    tone="danger"
                    size={14}
                    onPress={() => copyWithToast(error)}
                  />
                </View>
              ))}
            </ScrollView>
          </View>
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

const LIST_HEIGHT = 180;

const styles = StyleSheet.create({
  result: { alignItems: 'center', gap: space.s },
  box: { padding: space.m, borderRadius: radius.field },
  errors: { backgroundColor: hues.danger.tint },
  advice: { gap: 2, backgroundColor: hues.warning.tint },
  list: { maxHeight: LIST_HEIGHT },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  text: { flex: 1 },
});
