import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { AMAP } from '@/config';
import { WebView, type WebViewHandle } from '@/platform/webView';
import { Button, type ButtonProps, colors, Icon, iconSize, Loading, space, Text } from '@/ui';

import {
  ACTION_ADDRESS,
  addressedMessage,
  type PageMessage,
  PICK_ADDRESS,
  postedMessage,
  type SendToPage,
} from './bridge';

interface MapFailureTexts {
  title: string;
  hint: string;
  /** Additional button beside "重试". */
  action?: ButtonProps;
}

interface MapViewProps {
  /** Created with `mapPage`; null until that is possible. */
  html: string | null;
  /** Read out by screen readers. */
  title: string;
  /** Called whenever a page has set up its map, also after "重试". It has none of the earlier messages. */
  onReady?: (send: SendToPage) => void;
  onMessage?: (message: PageMessage) => void;
  failure?: MapFailureTexts;
  /** Called instead of showing the error when the system has ended the page's process. */
  onProcessGone?: () => void;
  takesFocus?: boolean;
  /** Shown over the map, but never over an error. */
  over?: ReactNode;
}

const FAILURE: MapFailureTexts = { title: '地图加载失败', hint: '请检查网络连接后重试' };
/** After this time, an error is shown. The page still loads behind it, and replaces it when ready. */
const LOAD_TIMEOUT_MS = 20_000;
const INTERCEPTED = [ACTION_ADDRESS, PICK_ADDRESS];

/** An https page can't load the map library over http. */
const PAGE_ADDRESS = `${AMAP.libraryAddress.startsWith('http:') ? 'http' : 'https'}://localhost/`;

const isOfMapPlatform = (address: string) => address.startsWith(new URL(AMAP.libraryAddress).origin);

/** Shows a map page that fills its parent, or an error if it doesn't load. */
export function MapView({
  html,
  title,
  onReady,
  onMessage,
  failure = FAILURE,
  onProcessGone,
  takesFocus,
  over,
}: MapViewProps) {
  const page = useRef<WebViewHandle>(null);
  const [loaded, setLoaded] = useState<string | null>(null);
  const [attempt, setAttempt] = useState(0);
  const [trouble, setTrouble] = useState<'late' | 'failed' | null>(null);
  const isAwaited = html === null || loaded !== html;

  useEffect(() => {
    if (!isAwaited || trouble) return;
    const timer = setTimeout(() => setTrouble('late'), LOAD_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [isAwaited, trouble]);

  const fail = (reason: unknown) => {
    console.warn('WebView error:', reason);
    setLoaded(null);
    setTrouble('failed');
  };
  const arrive = () => {
    setLoaded(html);
    // This is also called for a page that has failed, whose error must stay.
    setTrouble((present) => (present === 'late' ? null : present));
  };
  const retry = () => {
    setAttempt(attempt + 1);
    setTrouble(null);
  };
  const hear = (message: PageMessage | null) => {
    if (message?.type === 'mapFailed') fail(message.reason);
    else if (message?.type === 'mapReady') {
      arrive();
      onReady?.((sent) => page.current?.post(JSON.stringify(sent)));
    } else if (message) onMessage?.(message);
  };

  if (trouble === 'failed') return <Failure {...failure} onRetry={retry} />;
  return (
    <View style={styles.fill}>
      {html !== null && (
        <WebView
          key={attempt}
          ref={page}
          html={html}
          baseUrl={PAGE_ADDRESS}
          title={title}
          intercepted={INTERCEPTED}
          takesFocus={takesFocus}
          onMessage={(text) => hear(postedMessage(text))}
          onIntercept={(rest) => hear(addressedMessage(rest))}
          onLoad={arrive}
          onError={fail}
          onHttpError={(address, status) => {
            console.warn('WebView HTTP error:', status);
            if (isOfMapPlatform(address)) setTrouble('failed');
          }}
          onProcessGone={onProcessGone ?? (() => fail('process gone'))}
        />
      )}
      {over}
      {isAwaited && (
        <View style={styles.cover}>
          {trouble ? <Failure {...failure} onRetry={retry} /> : <Loading text="地图加载中..." size="small" />}
        </View>
      )}
    </View>
  );
}

function Failure({ title, hint, action, onRetry }: MapFailureTexts & { onRetry: () => void }) {
  return (
    <View style={styles.failure} role="alert">
      <Icon name="map-location-dot" size={iconSize.empty} color={colors.disabled} />
      <Text variant="emphasis">{title}</Text>
      <Text color={colors.textMuted} align="center">
        {hint}
      </Text>
      <View style={styles.buttons}>
        {action && <Button kind="outline" {...action} />}
        <Button label="重试" icon="rotate" onPress={onRetry} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  cover: { ...StyleSheet.absoluteFill, justifyContent: 'center', backgroundColor: colors.page },
  failure: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.s, padding: space.xl },
  buttons: { flexDirection: 'row', gap: space.m, marginTop: space.s },
});
