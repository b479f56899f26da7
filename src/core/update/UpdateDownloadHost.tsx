import { useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, hues, radius, space } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { ProgressBar } from '@/ui/feedback/busy';
import { CardFrame } from '@/ui/overlay/CardFrame';
import { Overlay } from '@/ui/overlay/Overlay';
import { LayerView } from '@/ui/overlay/OverlayHost';

import { fmtEta, fmtMB, fmtSpeed } from './transferFigures';
import { getUpdateProgress, onUpdateProgress, type UpdateProgress } from './updateProgress';

/** Shows a running update over everything but the app lock; mounted once, by the root layout. */
export function UpdateDownloadHost() {
  const progress = useSyncExternalStore(onUpdateProgress, getUpdateProgress, getUpdateProgress);
  return (
    <>
      <LayerView name="update" />
      {progress.visible && (
        <Overlay layer="update" onBack={() => progress.onCancel?.()}>
          <CardFrame label="应用更新" maxWidth={400}>
            <UpdateCard {...progress} />
          </CardFrame>
        </Overlay>
      )}
    </>
  );
}

function UpdateCard({ phase, version, percent, message, onCancel, ...figures }: UpdateProgress) {
  const isInstalling = phase === 'installing';
  const hue = isInstalling ? hues.success : hues.primary;
  const name = version && `v${version}`;
  return (
    <View style={styles.card}>
      <View style={[styles.badge, { backgroundColor: hue.tint }]}>
        <Text variant="heading" color={hue.strong}>
          {isInstalling ? '⚡' : '↓'}
        </Text>
      </View>
      <View>
        <Text variant="title" align="center">
          {isInstalling ? '正在安装更新' : '正在下载新版本'}
        </Text>
        <Text variant="small" color={colors.textMuted} align="center">
          {isInstalling ? `${name} · 下载完成，即将拉起安装` : name}
        </Text>
      </View>
      <Text variant="figureLarge" color={hue.strong}>
        {isInstalling ? '…' : Math.round(percent)}
        {!isInstalling && (
          <Text variant="title" color={hue.strong}>
            %
          </Text>
        )}
      </Text>
      <View style={styles.wide}>
        <ProgressBar value={percent / 100} color={hue.bright} label="下载进度" />
      </View>
      {isInstalling ? (
        <Text variant="small" color={colors.textSecondary} align="center">
          {message ?? '安装界面已拉起，请按系统提示完成安装。'}
        </Text>
      ) : (
        <>
          <Figures {...figures} />
          <View style={styles.wide}>
            <Button label="取消下载" kind="outline" tone="neutral" onPress={onCancel} />
          </View>
        </>
      )}
    </View>
  );
}

type FiguresProps = Pick<UpdateProgress, 'speedBps' | 'writtenBytes' | 'totalBytes' | 'etaSeconds'>;

function Figures({ speedBps, writtenBytes, totalBytes, etaSeconds }: FiguresProps) {
  const hasTotal = totalBytes > 0;
  const figures = [
    ['速度', fmtSpeed(speedBps)],
    ['已下载', `${fmtMB(writtenBytes)}${hasTotal ? ` / ${fmtMB(totalBytes)}` : ''} MB`],
    ['剩余', hasTotal ? `${fmtMB(totalBytes - writtenBytes)} MB` : '—'],
    ['预计', fmtEta(etaSeconds)],
  ];
  return (
    <View style={styles.figures}>
      {figures.map(([label, value]) => (
        <View key={label} style={styles.figure}>
          <Text variant="small" strong align="center">
            {value}
          </Text>
          <Text variant="caption" color={colors.textMuted} align="center">
            {label}
          </Text>
        </View>
      ))}
    </View>
  );
}

const BADGE = 56;

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: space.m, padding: space.xl },
  badge: {
    width: BADGE,
    height: BADGE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  wide: { alignSelf: 'stretch' },
  figure: { flexShrink: 1 },
  figures: { alignSelf: 'stretch', flexDirection: 'row', justifyContent: 'space-between', gap: space.s },
});
