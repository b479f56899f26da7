import { StyleSheet } from 'react-native';

import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { hues, radius, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { useAlert } from '@/ui/dialogs/AlertProvider';

import type { CheckState, HumanCheck } from './humanCheck';
import { PuzzleCheck } from './PuzzleCheck';
import { SLIDER_HEIGHT, SliderCheck } from './SliderCheck';

/** Shows the slider or puzzle, or a button to retry when the check couldn't be loaded. */
export function HumanCheckRows({ check, state }: { check: HumanCheck; state: CheckState }) {
  const alert = useAlert();
  const { serial, isLoading, failed, graphic, puzzle, drag } = state;
  const load = () => check.loadCaptcha();

  if (failed) {
    return (
      <Touchable onPress={load} aria-label="验证码加载失败，点此重试" style={styles.retry}>
        <Icon name="rotate" color={hues.warning.strong} />
        <Text variant="small" strong color={hues.warning.strong}>
          验证码加载失败，点此重试
        </Text>
      </Touchable>
    );
  }
  if (graphic === 'slider')
    return (
      <SliderCheck
        key={serial}
        isPassed={drag !== null}
        isDisabled={isLoading}
        onDrag={check.setDragged}
        onPass={check.markLocalOk}
      />
    );
  if (graphic === 'puzzle') {
    return (
      <PuzzleCheck
        key={serial}
        puzzle={puzzle}
        solved={drag}
        isDisabled={isLoading}
        onDrag={check.setDragged}
        onPass={check.markLocalOk}
        onTooFast={() => void alert.showWarning('拖动太快', '请重新拖动拼图块')}
        onRenew={load}
      />
    );
  }
  return null;
}

const styles = StyleSheet.create({
  retry: {
    minHeight: SLIDER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    borderRadius: radius.field,
    backgroundColor: hues.warning.tint,
  },
});
