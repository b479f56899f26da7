import { QuickNoteTemplates } from '@/core/fields/QuickNoteTemplates';

import { withoutSealed } from '@/records/base/sealedText';

import { useField, useFormFields } from '../FormContext';
import { withTemplate } from '../formRules';
import { FormText } from './formParts';

/** As long as a note can get; one that was stored longer stays whole. */
const NOTE_LENGTH = 500;

/** What was talked about, with ready-made notes to choose from. */
export function NoteField({ placeholder, templates = true }: { placeholder: string; templates?: boolean }) {
  const fields = useFormFields();
  const length = useField('content').length;
  const most = NOTE_LENGTH + fields.historyLength;
  return (
    <>
      {templates && (
        <QuickNoteTemplates
          onSelect={(template) =>
            fields.change((form) => ({ content: withTemplate(withoutSealed(form).content, template) }))
          }
        />
      )}
      <FormText
        name="content"
        placeholder={placeholder}
        lines={5}
        counter={most}
        maxLength={Math.max(most, length)}
      />
    </>
  );
}
