import { useState } from 'react';
import { Image, ScrollView, StyleSheet, View } from 'react-native';

import { useNetBack } from '@/core/navigation/safeRouter';
import { getAppModeOr } from '@/core/session/connectionMode';
import { AGREEMENTS, NETWORK_AGREEMENT } from '@/core/start/agreements';
import { Button, colors, Dot, hues, Row, Screen, ScreenHeader, Section, space, Text } from '@/ui';

import { AgreementViewer } from './AgreementViewer';
import { handleCheckUpdate, versionLine } from './updateCheck';

const INTRODUCTION =
  'Kelvane是一款面向售电行业客户经理与业务员的移动办公软件，覆盖客户管理、拜访记录、外呼跟进、油费登记、预约提醒与数据备份等核心场景，支持离线使用与网络同步，帮助一线人员高效沉淀客户资产、提升跟进效率。';
const SAFETY = [
  '· 离线版本的所有业务数据均加密存储于本机，不上传任何服务器，断网可用。',
  '· 网络版本数据经授权后可在团队内同步，传输采用加密通道，仅用于本软件功能所需的业务协作。',
  '· 本软件不收集与业务无关的个人信息，您可随时在「设置 - 清除本地数据」中删除本机缓存。',
];
const MODULES = ['客户管理', '拜访记录', '外呼客户', '油费记录', '预约提醒', '数据备份', '分享统计'];

const SHOWN_AGREEMENTS = {
  network: { title: '用户协议（含隐私条款）', text: NETWORK_AGREEMENT },
  offline: AGREEMENTS.offline,
};

const Paragraph = ({ text }: { text: string }) => (
  <Text color={colors.textSecondary} style={styles.paragraph}>
    {text}
  </Text>
);

export function AboutScreen() {
  const back = useNetBack('/');
  const [latest, setLatest] = useState('');
  const [agreement, setAgreement] = useState<{ title: string; text: string } | null>(null);
  const openAgreement = async () => setAgreement(SHOWN_AGREEMENTS[await getAppModeOr('network')]);

  return (
    <Screen>
      <ScreenHeader title="关于" onBack={back} />
      <ScrollView contentContainerStyle={styles.content}>
        <View style={styles.head}>
          <Image source={require('../../../../assets/icon.png')} style={styles.logo} />
          <Text variant="heading">Kelvane</Text>
          <Text color={colors.textSecondary}>客户管理系统</Text>
          <Text variant="small" color={colors.textMuted} style={styles.paragraph}>
            {versionLine(latest)}
          </Text>
          <Button
            label="检查更新"
            icon="rotate"
            kind="outline"
            small
            onPress={() => handleCheckUpdate(setLatest)}
          />
        </View>
        <Section title="应用简介">
          <Paragraph text={INTRODUCTION} />
        </Section>
        <Section title="数据与安全">
          {SAFETY.map((line) => (
            <Paragraph key={line} text={line} />
          ))}
        </Section>
        <Section title="服务支持">
          <Row icon="clock" label="服务时间" value="工作日 10:00 - 19:00" />
        </Section>
        <Section title="功能模块">
          <View style={styles.modules}>
            {MODULES.map((name) => (
              <View key={name} style={styles.module}>
                <Dot color={hues.primary.bright} />
                <Text color={colors.textSecondary}>{name}</Text>
              </View>
            ))}
          </View>
        </Section>
        <Section title="致谢">
          <Paragraph text="感谢所有使用本软件的用户，您的反馈和建议是我们持续改进的动力。" />
        </Section>
        <Section title="协议">
          <Row icon="file-contract" label="用户协议与隐私政策" hint="点击查看全文" onPress={openAgreement} />
        </Section>
      </ScrollView>
      {agreement && (
        <AgreementViewer title={agreement.title} text={agreement.text} onClose={() => setAgreement(null)} />
      )}
    </Screen>
  );
}

const LOGO = 80;

const styles = StyleSheet.create({
  content: { gap: space.m, padding: space.l, paddingBottom: space.xxl },
  head: { alignItems: 'center', gap: space.xs, paddingVertical: space.m },
  logo: { width: LOGO, height: LOGO, borderRadius: LOGO / 2, marginBottom: space.s },
  paragraph: { paddingBottom: space.s },
  modules: { flexDirection: 'row', flexWrap: 'wrap', rowGap: space.s, paddingBottom: space.s },
  module: { flexDirection: 'row', alignItems: 'center', gap: space.s, minWidth: '33%' },
});
