import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';

import { dragProps, noScrolling } from '@/ui/basics/dragProps';
import { Text } from '@/ui/basics/Text';
import { colors, hues, radius, space } from '@/ui/basics/theme';
import { IconButton } from '@/ui/controls/Button';

import { Drag, type CaptchaAnswer } from './drag';
import type { CheckState } from './humanCheck';

const HEIGHT = 160;
/** Up to this distance it is a press, not a drag. */
const STILL = 1;
/** Nobody drags a piece into place faster than this. */
const FASTEST_MS = 320;

interface PuzzleCheckProps {
  puzzle: CheckState['puzzle'];
  /** The drag that solved the puzzle; null until then. */
  solved: CaptchaAnswer | null;
  isDisabled: boolean;
  onDrag: (isDragged: boolean) => void;
  onPass: (answer: CaptchaAnswer) => void;
  onTooFast: () => void;
  onRenew: () => void;
}

/** Shows a piece to be dragged onto the gap in a picture. The backend decides whether it fits. */
export function PuzzleCheck(props: PuzzleCheckProps) {
  const { puzzle, solved, isDisabled, onDrag, onPass, onTooFast, onRenew } = props;
  const [areaWidth, setAreaWidth] = useState(0);
  const [drag] = useState(() => new Drag());
  const [offset, setOffset] = useState(0);
  const scale = areaWidth ? areaWidth / puzzle.width : 1;
  const size = puzzle.pieceSize * scale;

  const completePuzzle = (x: number, { durationMs, track }: Pick<CaptchaAnswer, 'durationMs' | 'track'>) => {
    if (durationMs < FASTEST_MS) {
      setOffset(0);
      onTooFast();
    } else onPass({ distance: x / scale, durationMs, trackWidth: puzzle.width, track });
  };

  const area = dragProps({
    onStart({ x: page }) {
      onDrag(true);
      drag.start(offset, page);
    },
    onMove({ x: page }) {
      const moved = drag.move(page, areaWidth - size);
      if (moved !== null) setOffset(moved);
    },
    onEnd(isReleased) {
      onDrag(false);
      const ended = drag.end();
      const x = ended?.track.at(-1)?.x ?? 0;
      if (ended && isReleased && x > STILL) completePuzzle(x, ended);
    },
  });

  const isOpen = !solved && !isDisabled;
  const left = solved ? solved.distance * scale : offset;
  const piece = { left, top: puzzle.pieceY * scale, width: size, height: size };
  return (
    <View style={[styles.check, isDisabled && styles.disabled]}>
      <View>
        <View
          {...(isOpen && area)}
          testID={isOpen ? 'puzzle' : undefined}
          style={[styles.area, noScrolling]}
          onLayout={({ nativeEvent }) => setAreaWidth(nativeEvent.layout.width)}
        >
          {!!puzzle.background && (
            <View style={StyleSheet.absoluteFill} pointerEvents="none">
              <Image source={{ uri: puzzle.background }} resizeMode="stretch" style={styles.background} />
              <Image source={{ uri: puzzle.piece }} resizeMode="stretch" style={[styles.piece, piece]} />
            </View>
          )}
        </View>
        <View style={styles.renew}>
          <IconButton icon="rotate" label="换一张图" kind="floating" size={16} onPress={onRenew} />
        </View>
      </View>
      <Text variant="small" color={solved ? hues.success.strong : colors.textMuted}>
        {solved ? '验证通过' : '拖动拼图块，对准背景图里的缺口'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  check: { gap: 6 },
  disabled: { opacity: 0.5 },
  area: {
    height: HEIGHT,
    borderRadius: radius.field,
    backgroundColor: colors.page,
    overflow: 'hidden',
    userSelect: 'none',
  },
  background: { width: '100%', height: HEIGHT },
  piece: { position: 'absolute' },
  renew: { position: 'absolute', top: space.xs, right: space.xs },
});
