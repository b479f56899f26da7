import { useState } from 'react';

import { CardDialog, colors, Text, TextField, type Tone } from '@/ui';

interface NoteDialogProps {
  title: string;
  /** Name of the team, group or applicant. */
  subject: string;
  label: string;
  placeholder: string;
  action: string;
  tone?: Tone;
  /** Must not throw. The dialog can't be closed until it has finished. */
  onSend: (note: string) => Promise<unknown>;
  onClose: () => void;
}

const LONGEST_NOTE = 255;

/** Asks for the few words that go with an application or a rejection. */
export function NoteDialog({
  title,
  subject,
  label,
  placeholder,
  action,
  tone,
  onSend,
  onClose,
}: NoteDialogProps) {
  const [note, setNote] = useState('');
  const [isSending, setSending] = useState(false);
  const send = async () => {
    setSending(true);
    await onSend(note);
    setSending(false);
  };
  return (
    <CardDialog
      title={title}
      locked={isSending}
      onClose={onClose}
      buttons={[
        { label: '取消', disabled: isSending, onPress: onClose },
        { label: action, tone, busy: isSending, onPress: send },
      ]}
    >
      <Text color={colors.textSecondary} numberOfLines={2}>
        {subject}
      </Text>
      <TextField
        label={label}
        placeholder={placeholder}
        lines={3}
        maxLength={LONGEST_NOTE}
        autoFocus
        value={note}
        onChangeText={setNote}
      />
    </CardDialog>
  );
}
