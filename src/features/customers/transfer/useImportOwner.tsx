import { type ReactNode, useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';

import type { ImportOwner } from '@/records/customers';
import { ActionRow, CardDialog, colors, type IconName, space, Text } from '@/ui';

import { loadOwners, NO_OWNERS, type OwnerChoices, type OwnerKind, ownerOf } from './importOwners';

/** Null when the user gives up the import. */
type Answer = (owner: ImportOwner | null) => void;

/** Asks who will own the imported customers; `ownerPicker` is drawn by the screen. */
export function useImportOwner(): {
  askImportOwner: () => Promise<ImportOwner | null>;
  ownerPicker: ReactNode;
} {
  const [pending, setPending] = useState<{ answer: Answer } | null>(null);
  const [owners, setOwners] = useState(NO_OWNERS);

  const askImportOwner = () =>
    new Promise<ImportOwner | null>((answer) => {
      setPending({ answer });
      void loadOwners().then(setOwners, () => undefined);
    });
  const answer: Answer = (owner) => {
    setPending(null);
    pending?.answer(owner);
  };
  return { askImportOwner, ownerPicker: pending && <OwnerPicker owners={owners} onAnswer={answer} /> };
}

const KINDS: readonly { kind: OwnerKind | 'self'; icon: IconName; label: string; hint: string }[] = [
  { kind: 'self', icon: 'user', label: '我的名下', hint: '归属到当前登录用户' },
  { kind: 'user', icon: 'user-group', label: '指定用户名下', hint: '选择一位同事' },
  { kind: 'team', icon: 'sitemap', label: '团队名下', hint: '团队内按可见范围共享' },
  { kind: 'group', icon: 'users', label: '小组名下', hint: '小组内按可见范围共享' },
];

const TITLES: Readonly<Record<OwnerKind, string>> = { user: '选择用户', team: '选择团队', group: '选择小组' };

function OwnerPicker({ owners, onAnswer }: { owners: OwnerChoices; onAnswer: Answer }) {
  const [step, setStep] = useState<OwnerKind | null>(null);
  return (
    <CardDialog
      title={step ? TITLES[step] : '导入到谁的名下？'}
      onClose={() => onAnswer(null)}
      ownScroll
      buttons={[
        step
          ? { label: '返回', kind: 'outline', onPress: () => setStep(null) }
          : { label: '取消导入', kind: 'outline', onPress: () => onAnswer(null) },
      ]}
    >
      <Text variant="small" color={colors.textMuted} style={styles.hint}>
        {step ? '点击任意一项完成导入。' : '导入的客户将归属到所选目标，按其可见范围共享。'}
      </Text>
      {step ? (
        <FlatList
          data={owners[step]}
          keyExtractor={({ id }) => id}
          style={styles.list}
          renderItem={({ item }) => (
            <ActionRow label={item.name} onPress={() => onAnswer(ownerOf(step, item.id))} />
          )}
          ListEmptyComponent={
            <Text color={colors.textMuted} align="center" style={styles.empty}>
              暂无可选项
            </Text>
          }
        />
      ) : (
        KINDS.map(({ kind, ...row }) => (
          <ActionRow
            key={kind}
            {...row}
            onPress={() => (kind === 'self' ? onAnswer({ type: 'self' }) : setStep(kind))}
          />
        ))
      )}
    </CardDialog>
  );
}

const LIST_HEIGHT = 320;

const styles = StyleSheet.create({
  hint: { paddingHorizontal: space.l, paddingBottom: space.s },
  list: { maxHeight: LIST_HEIGHT },
  empty: { padding: space.xl },
});
