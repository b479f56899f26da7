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
  /** Another way out, beside "重试". */
  action?: ButtonProps;
}

interface MapViewProps {
  /** Made with `mapPage`; null while it cannot be made yet. */
  html: string | null;
  /** Read out. */
  title: string;
  /** Each time a page has set its map up, also after "重试": it knows nothing of what was sent before. */
  onReady?: (send: SendToPage) => void;
  onMessage?: (message: PageMessage) => void;
  failure?: MapFailureTexts;
  /** In place of the failure view, when the system has ended the page. */
  onProcessGone?: () => void;
  takesFocus?: boolean;
  /** Lies on the map, and never on the failure view. */
  over?: ReactNode;
}

const FAILURE: MapFailureTexts = { title: '地图加载失败', hint: '请检查网络连接后重试' };
/** After that the failure shows. The page goes on loading behind it, and takes its place when it comes. */
const PATIENCE_MS = 20_000;
const INTERCEPTED = [ACTION_ADDRESS, PICK_ADDRESS];

/** A page from a secure address may not load the library from one that isn't. */
const PAGE_ADDRESS = `${AMAP.libraryAddress.startsWith('http:') ? 'http' : 'https'}://localhost/`;

const isOfMapPlatform = (address: string) => address.startsWith(new URL(AMAP.libraryAddress).origin);

/** A map page that fills its parent, or why there is none. */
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
    const timer = setTimeout(() => setTrouble('late'), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [isAwaited, trouble]);

  const fail = (reason: unknown) => {
    console.warn('WebView error:', reason);
    setLoaded(null);
    setTrouble('failed');
  };
  const arrive = () => {
    setLoaded(html);
    // A page that has failed is loaded, too.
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
