import { QuickNoteTemplates } from '@/core/fields/QuickNoteTemplates';

import { withoutSealed } from '@/records/base/sealedText';

import { useField, useFormFields } from '../FormContext';
import { withTemplate } from '../formRules';
import { FormText } from './formParts';

/** Maximum length of a note. Longer ones that are already stored aren't cut. */
const NOTE_LENGTH = 500;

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
