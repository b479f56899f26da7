import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';
import { Button, colors, Section, space, Text, TextField, textStyles, useAlert } from '@/ui';

const EXAMPLE =
  '粘贴客户信息，如：张经理 13800138000 疏勒县某某餐厅 月用电5000度 有意向 下周三下午3点再联系 备注：老板出差';
const HINT = [
  '可识别：手机号、公司/门头名、对接人、法人、客户状态、地区地址、微信号、业务类型、',
  '月用电量、电表户号、价格、拜访方式、备注，以及「明天 / 后天 / 下周三 / 3天后 / 月底 / 半天后」等时间说法',
].join('\n');

/** Fills the form from a pasted chat message. */
export function SmartPasteCard({ onPaste }: { onPaste: (message: string) => void }) {
  const { showSuccess, showWarning } = useAlert();
  const [text, setText] = useState('');

  const parseCustomerText = () => {
    if (!text.trim()) return void showWarning('提示', '请先粘贴客户信息文本');
    dismissKeyboard();
    onPaste(text.trim());
    void showSuccess('识别完成', '已自动填充识别到的信息，请核对');
  };

  return (
    <Section title="智能填写" icon="wand-magic-sparkles">
      <View style={styles.entry}>
        <TextField
          aria-label="粘贴客户信息"
          placeholder={EXAMPLE}
          lines={4}
          value={text}
          onChangeText={setText}
          wrapperStyle={styles.box}
          style={styles.text}
        />
        <Button label="智能识别" kind="soft" small onPress={parseCustomerText} />
      </View>
      <Text variant="caption" color={colors.textMuted} style={styles.hint}>
        {HINT}
      </Text>
    </Section>
  );
}

const styles = StyleSheet.create({
  entry: { flexDirection: 'row', alignItems: 'flex-end', gap: space.s },
  box: { flex: 1 },
  text: textStyles.small,
  hint: { paddingVertical: space.s },
});
