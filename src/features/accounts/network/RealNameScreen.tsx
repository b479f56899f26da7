import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { reasonOf } from '@/core/lib/errors';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, iconSize, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { TextField } from '@/ui/controls/TextField';
import { useAlert } from '@/ui/dialogs/AlertProvider';
import { Screen } from '@/ui/frame/Screen';

import { EntryCard, entryColumn } from '../entry/EntryCard';
import { saveRealName, suggestedRealName } from './realNameStep';

const LONGEST_NAME = 32;
/** How long the message is shown before the next screen opens. */
const LEAVE_AFTER_MS = 600;

/** Asks a user of the network edition for their real name, which colleagues see. */
export function NetworkRealName() {
  const router = useSafeRouter();
  const alert = useAlert();
  const [name, setName] = useState('');
  const [isSaved, setSaved] = useState(false);

  useEffect(() => {
    void suggestedRealName().then((suggested) => setName((typed) => typed || suggested));
  }, []);

  // When opened from the account page, the tabs are already below this screen and must not be opened again.
  const leave = useEffectEvent(() => router.dismissTo('/network/profile'));
  useEffect(() => {
    if (!isSaved) return;
    const timer = setTimeout(() => leave(), LEAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isSaved]);

  const onSubmit = async () => {
    const realName = name.trim();
    if (realName.length < 2) {
      void alert.showWarning('提示', '请输入真实姓名（至少 2 个字）');
      return;
    }
    try {
      await saveRealName(realName);
      void alert.showSuccess('已认证', '实名信息已保存');
      setSaved(true);
    } catch (error) {
      void alert.showError('提交失败', reasonOf(error, '网络错误'));
    }
  };

  return (
    <Screen style={entryColumn}>
      <View style={styles.header}>
        <Icon name="id-card" size={iconSize.empty} color={hues.primary.bright} />
        <Text variant="heading" role="heading">
          实名认证
        </Text>
        <Text variant="small" color={colors.textSecondary} align="center">
          首次登录需先填写真实姓名，提交后不可自行修改
        </Text>
      </View>
      <EntryCard>
        <TextField
          label="真实姓名"
          value={name}
          onChangeText={setName}
          placeholder="请输入您的真实姓名"
          maxLength={LONGEST_NAME}
          autoFocus
        />
        <Button label="提交并进入" busy={isSaved} onPress={onSubmit} />
      </EntryCard>
    </Screen>
  );
}

const styles = StyleSheet.create({
  header: { alignItems: 'center', gap: space.s, paddingTop: space.xxl, paddingBottom: space.s },
});
