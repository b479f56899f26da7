import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { PixelRatio, StyleSheet, View } from 'react-native';

import { captureView } from '@/platform/viewImage';

import type { Report } from './report';
import { REPORT_WIDTH, ReportView } from './ReportView';
import { NO_PICTURE } from './shareReportImage';

/**
 * Tallest image that phones and browsers can draw. Longer reports are scaled down, but not below one pixel per
 * layout unit.
 */
const MOST_PIXELS = 30_000;
/** A longer report wouldn't fit even with names alone, and drawing it to find that out takes long. */
const MOST_CARDS = 700;
const FRAME_MS = 50;

const TOO_LARGE = `${NO_PICTURE}：客户太多，请缩短统计区间`;

export interface ReportCaptureProps {
  report: Report;
  /** Called with the URI of the PNG file. */
  onCaptured: (uri: string) => void;
  onFailure: (error: unknown) => void;
}

/** Renders a report off screen and captures it once, completely or not at all. */
export function ReportCapture({ report, onCaptured, onFailure }: ReportCaptureProps) {
  const frame = useRef<View>(null);
  const [height, setHeight] = useState(0);
  const isTooLarge = (report.cards?.length ?? 0) > MOST_CARDS || height > MOST_PIXELS;
  const scale = Math.min(1, MOST_PIXELS / (height * PixelRatio.get()));

  const capture = useEffectEvent(() => {
    if (isTooLarge) onFailure(new Error(TOO_LARGE));
    else if (!frame.current) onFailure(new Error('预览区域未找到'));
    else captureView(frame.current, { format: 'png' }).then(onCaptured, onFailure);
  });
  useEffect(() => {
    if (!isTooLarge && height === 0) return;
    // Wait until the frame has taken the size of the report.
    const drawn = setTimeout(capture, FRAME_MS);
    return () => clearTimeout(drawn);
  }, [isTooLarge, height]);

  if (isTooLarge) return null;
  return (
    <View nativeID="share-preview-container" style={styles.away} pointerEvents="none" aria-hidden>
      <View ref={frame} collapsable={false} style={{ width: REPORT_WIDTH * scale, height: height * scale }}>
        <View
          style={[styles.report, { transform: [{ scale }] }]}
          // Keep the first height: browsers measure again after scaling.
          onLayout={({ nativeEvent: { layout } }) =>
            setHeight((known) => known || Math.max(1, layout.height))
          }
        >
          <ReportView report={report} />
        </View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  away: { position: 'absolute', top: -9999, left: -9999 },
  report: { position: 'absolute', top: 0, left: 0, width: REPORT_WIDTH, transformOrigin: 'top left' },
});
