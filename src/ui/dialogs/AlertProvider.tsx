import { createContext, type ReactNode, use, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon } from '../basics/Icon';
import { Text } from '../basics/Text';
import { alertStyles, colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { CardFrame } from '../overlay/CardFrame';
import { Overlay } from '../overlay/Overlay';
import type { OverlayMotion } from '../overlay/OverlayLayer';
import { ALERT_FADE_MS, AlertController, type OpenAlert } from './AlertController';
import { MessageText } from './MessageText';
import { onStandingNotice } from './standingNotice';
import type { AlertConfig, AlertType } from './types';

/** Each method resolves after the alert has closed, with whether the user confirmed. */
export type AlertOperations = {
  showAlert(config: AlertConfig): Promise<boolean>;
  showSuccess(title: string, message?: string): Promise<boolean>;
  showError(title: string, message?: string): Promise<boolean>;
  showWarning(title: string, message?: string): Promise<boolean>;
  showInfo(title: string, message?: string): Promise<boolean>;
  /** Asks the user to confirm. `danger` shows the red delete style. */
  showConfirm(title: string, message?: string, options?: { danger?: boolean }): Promise<boolean>;
};

const MOTION: OverlayMotion = { open: 200, close: ALERT_FADE_MS, spring: { tension: 100, friction: 10 } };

const AlertContext = createContext<AlertOperations | null>(null);

/** Returns functions that show alerts with an icon and wait for the answer. */
export function useAlert(): AlertOperations {
  const operations = use(AlertContext);
  if (!operations) throw new Error('useAlert must be used within an AlertProvider');
  return operations;
}

export function AlertProvider({ children }: { children: ReactNode }) {
  const [alert, setAlert] = useState<OpenAlert | null>(null);
  const [controller] = useState(() => new AlertController(setAlert));
  const [operations] = useState(() => alertOperations(controller));

  useEffect(() => controller.close, [controller]);
  useEffect(() => onStandingNotice(controller.giveWay), [controller]);

  return (
    <AlertContext value={operations}>
      {children}
      {alert && (
        <Overlay layer="dialog" motion={MOTION} onBack={() => controller.answer(alert, false)}>
          <AlertCard config={alert.config} onAnswer={(yes) => controller.answer(alert, yes)} />
        </Overlay>
      )}
    </AlertContext>
  );
}

function alertOperations({ ask }: AlertController): AlertOperations {
  const message = (type: AlertType) => (title: string, text?: string) => ask({ type, title, message: text });
  return {
    showAlert: ask,
    showSuccess: message('success'),
    showError: message('error'),
    showWarning: message('warning'),
    showInfo: message('info'),
    showConfirm: (title, text, { danger } = {}) =>
      ask({ type: danger ? 'delete' : 'confirm', title, message: text, showCancel: true }),
  };
}

type AlertCardProps = { config: AlertConfig; onAnswer: (yes: boolean) => void };

function AlertCard({ config, onAnswer }: AlertCardProps) {
  const { type = 'info', title, message, confirmText, cancelText, showCancel } = config;
  const { icon, text, bg } = alertStyles[type] ?? alertStyles.info;
  const refuse = () => onAnswer(false);
  return (
    <CardFrame label={title} onOutside={refuse} onInside={refuse}>
      <View style={styles.card}>
        <View style={[styles.badge, { backgroundColor: bg }]}>
          <Icon name={icon} size={28} color={text} />
        </View>
        <MessageText title={title} message={message} />
        <View style={styles.buttons}>
          {showCancel && (
            <AnswerButton label={cancelText || '取消'} background={hues.neutral.tint} onPress={refuse} />
          )}
          <AnswerButton
            label={confirmText || '确定'}
            background={text}
            filled
            onPress={() => onAnswer(true)}
          />
        </View>
      </View>
    </CardFrame>
  );
}

type AnswerButtonProps = { label: string; background: string; filled?: boolean; onPress: () => void };

function AnswerButton({ label, background, filled, onPress }: AnswerButtonProps) {
  return (
    <Touchable onPress={onPress} repeat style={[styles.button, { backgroundColor: background }]}>
      <Text variant="emphasis" color={filled ? colors.onStrong : colors.textSecondary} align="center">
        {label}
      </Text>
    </Touchable>
  );
}

const BADGE = 60;

const styles = StyleSheet.create({
  card: { flexShrink: 1, alignItems: 'center', padding: space.xl, gap: space.s },
  badge: {
    width: BADGE,
    height: BADGE,
    marginBottom: space.s,
    borderRadius: BADGE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttons: { alignSelf: 'stretch', flexDirection: 'row', gap: space.m, marginTop: space.m },
  button: {
    flex: 1,
    minHeight: 48,
    paddingHorizontal: space.s,
    borderRadius: radius.field,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
