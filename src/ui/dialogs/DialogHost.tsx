import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '../basics/Text';
import { dialogButtonColors, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { CardFrame } from '../overlay/CardFrame';
import { Overlay } from '../overlay/Overlay';
import { LayerView } from '../overlay/OverlayHost';
import type { OverlayMotion } from '../overlay/OverlayLayer';
import { DIALOG_FADE_MS, DialogController } from './DialogController';
import { registerDialogListener } from './emitDialog';
import { MessageText } from './MessageText';
import type { DialogButton, DialogRequest } from './types';

const MOTION: OverlayMotion = { open: 140, close: DIALOG_FADE_MS, spring: { friction: 8 } };
const DEFAULT_BUTTONS: DialogButton[] = [{ text: '确定', style: 'default' }];

/** Shows the app's dialogs and the alerts of `useAlert`. Mount it once, above sheets and toasts. */
export function DialogHost() {
  const [request, setRequest] = useState<DialogRequest | null>(null);
  const [controller] = useState(() => new DialogController(setRequest));

  useEffect(() => {
    registerDialogListener(controller.accept);
    return () => registerDialogListener(null);
  }, [controller]);

  return (
    <>
      <LayerView name="dialog" />
      {request && (
        <Overlay layer="dialog" motion={MOTION} onBack={() => controller.dismiss(request)}>
          <CardFrame label={request.title || request.message} onOutside={() => controller.dismiss(request)}>
            <DialogCard request={request} onPress={(button) => controller.press(request, button)} />
          </CardFrame>
        </Overlay>
      )}
    </>
  );
}

type DialogCardProps = { request: DialogRequest; onPress: (button: DialogButton) => void };

function DialogCard({ request: { title, message, buttons }, onPress }: DialogCardProps) {
  const shown = buttons?.length ? buttons : DEFAULT_BUTTONS;
  return (
    <View style={styles.card}>
      <MessageText title={title} message={message} />
      <View style={shown.length > 2 ? styles.column : styles.row}>
        {shown.map((button, index) => {
          const { bg, text } = dialogButtonColors[button.style ?? 'default'] ?? dialogButtonColors.default;
          return (
            <Touchable
              key={index}
              onPress={() => onPress(button)}
              repeat
              style={[
                styles.button,
                shown.length <= 2 && styles.share,
                { backgroundColor: bg, borderColor: text },
              ]}
            >
              <Text variant="emphasis" color={text} align="center">
                {button.text}
              </Text>
            </Touchable>
          );
        })}
      </View>
    </View>
  );
}

const BUTTON_GAP = 10;

const styles = StyleSheet.create({
  card: { flexShrink: 1, padding: space.xl, gap: space.s },
  row: { flexDirection: 'row', gap: BUTTON_GAP, marginTop: space.m },
  column: { gap: BUTTON_GAP, marginTop: space.m },
  button: {
    minHeight: 48,
    paddingHorizontal: space.s,
    paddingVertical: space.s,
    borderRadius: radius.field,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  share: { flex: 1 },
});
