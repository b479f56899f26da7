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

/**
 * Messages for screens whose data the backend hasn't sent. Their buttons drop the requests in flight and load
 * again.
 */

interface Props {
  onRetry: () => unknown;
}

/** Drops requests that may have been lost with the connection, then loads again. */
function askAnew(onRetry: () => unknown) {
  forgetAnswers();
  clearNetCustomersCache();
  clearNetLeadsCache();
  return onRetry();
}

const STALE_DATA = '网络未响应，显示的是上次读取的内容';
/**
 * Delay before the banner appears. Most answers are only slow, and a banner shown for a moment makes the page
 * jump.
 */
const SLOW_MS = 2000;

export interface StaleDataBannerProps extends Props {
  text?: string;
  /** Whether a load that the user has requested is in progress. */
  busy?: boolean;
  /** Rounds the corners, for use among cards. */
  inset?: boolean;
}

/** Tells the user that the data below is cached. */
export function StaleDataBanner({ text = STALE_DATA, onRetry, busy, inset }: StaleDataBannerProps) {
  const [isDue, setDue] = useState(() => !isAsking());
  useEffect(() => {
    const late = setTimeout(() => setDue(true), SLOW_MS);
    return () => clearTimeout(late);
  }, []);
  if (text === STALE_DATA && !isDue) return null;
  return (
    <View style={inset && styles.inset}>
      <Banner
        tone="warning"
        // Without the icon, the text fits on one line of a narrow phone.
        icon={inset ? null : undefined}
        text={text}
        action={{ label: '重试', onPress: () => askAnew(onRetry) }}
        busy={busy}
      />
    </View>
  );
}

/** Replaces the banner on a map. */
export const StaleDataPill = ({ text = STALE_DATA, onRetry }: Props & { text?: string }) => (
  <MapPill icon="rotate" text={text} tone="warning" onPress={() => askAnew(onRetry)} />
);

const useFailureText = (): string =>
  useFirstRead(getAppMode, 'network') === 'offline' ? '加载失败' : '加载失败，请检查网络';

/** Tells the user that the figures below couldn't be loaded. */
export const FailureBanner = (props: StaleDataBannerProps) => (
  <StaleDataBanner text={useFailureText()} {...props} />
);

/** Replaces the banner on a map. */
export const FailurePill = (props: Props) => <StaleDataPill text={useFailureText()} {...props} />;

/**
 * Replaces data that couldn't be loaded and isn't cached. `reason` is the backend's message, if there is one.
 */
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
