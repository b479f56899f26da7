import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { getAppMode } from '@/core/session/connectionMode';
import { radius } from '@/ui/basics/theme';
import { EmptyState } from '@/ui/lists/EmptyState';
import { MapPill } from '@/ui/controls/mapControls';
import { Banner } from '@/ui/feedback/Banner';

import { forgetAnswers, isAsking } from './lateAnswers';
import { clearNetCustomersCache, clearNetLeadsCache } from './networkListCache';

/** What screens say while the backend does not answer. Both try again by themselves what the screen then reads. */

interface Props {
  onRetry: () => unknown;
}

/** What is under way may have died with its line. */
function askAnew(onRetry: () => unknown) {
  forgetAnswers();
  clearNetCustomersCache();
  clearNetLeadsCache();
  return onRetry();
}

const HELD = '网络未响应，显示的是上次读取的内容';
/** Most answers are only slow: with them the banner would push the page down for a moment, and up again. */
const SLOW_MS = 2000;

export interface HeldBannerProps extends Props {
  text?: string;
  /** A load is under way that the user has asked for. */
  busy?: boolean;
  /** Among cards, not from edge to edge. */
  inset?: boolean;
}

/** Above what the phone holds. */
export function HeldBanner({ text = HELD, onRetry, busy, inset }: HeldBannerProps) {
  const [isDue, setDue] = useState(() => !isAsking());
  useEffect(() => {
    const late = setTimeout(() => setDue(true), SLOW_MS);
    return () => clearTimeout(late);
  }, []);
  if (text === HELD && !isDue) return null;
  return (
    <View style={inset && styles.inset}>
      <Banner
        tone="warning"
        // On a narrow phone the text then stays on one line.
        icon={inset ? null : undefined}
        text={text}
        action={{ label: '重试', onPress: () => askAnew(onRetry) }}
        busy={busy}
      />
    </View>
  );
}

/** The same over a map. */
export const HeldPill = ({ text = HELD, onRetry }: Props & { text?: string }) => (
  <MapPill icon="rotate" text={text} tone="warning" onPress={() => askAnew(onRetry)} />
);

const useFailureText = (): string =>
  useFirstRead(getAppMode, 'network') === 'offline' ? '加载失败' : '加载失败，请检查网络';

/** Above figures that are not known. */
export const FailureBanner = (props: HeldBannerProps) => <HeldBanner text={useFailureText()} {...props} />;

/** The same over a map. */
export const FailurePill = (props: Props) => <HeldPill text={useFailureText()} {...props} />;

/** In place of what the phone does not hold; `reason` where the backend has given one. */
export function LoadFailure({ reason, onRetry }: Props & { reason?: string }) {
  const failure = useFailureText();
  return (
    <EmptyState
      icon="triangle-exclamation"
      title={reason || failure}
      action={{ label: '重新加载', onPress: () => askAnew(onRetry) }}
    />
  );
}

const styles = StyleSheet.create({ inset: { borderRadius: radius.card, overflow: 'hidden' } });
