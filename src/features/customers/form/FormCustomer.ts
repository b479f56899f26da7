import { changedFields } from '@/records/base/changes';
import { definedFields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import { addressAfterUpload } from '@/records/customers';

import { type CustomerForm, newCustomerForm } from './customerFormState';
import { type FormFields, omitFields } from './FormFields';
import { earlierDraft, type EditedCustomer, type FormContents, type FormOrigin, ownNote } from './openForm';
import { fileChanges, type FormChange, isNewNote } from './saving/changes';
import { saveCustomerFormDraft } from './saving/saveDraft';

/** Connects the fields of the form with the customer as stored. */
export class FormCustomer {
  /** Null for a new customer that isn't stored as a draft either. */
  edited: EditedCustomer | null = null;

  constructor(
    private readonly fields: FormFields,
    public origin: FormOrigin,
  ) {}

  /** The customer as stored, without the changes in its draft; undefined for a new customer. */
  get stored(): CustomerForm | undefined {
    return this.edited?.isNew === false ? this.edited.stored : undefined;
  }

  /** Fills in what is stored, except where the user has entered something. */
  fill({ form, suggested, edited, origin }: FormContents): void {
    const { fields } = this;
    // Once the user has begun a note, it contains the visit history as it was then.
    const history = 'content' in fields.entered ? this.edited?.history : undefined;
    this.edited = { ...edited, history: history ?? edited.history };
    fields.historyLength = this.edited.history.length;
    this.origin = origin;
    const { visitDate: _, ...undated } = form;
    fields.fill(fields.hasInput ? undated : form, addressAfterUpload(edited.draftOf ?? edited.id));
    if (fields.current().status === fields.baseline.status) fields.suggest(suggested);
  }

  /** The changes to save. Those restored from a draft count as entered by the user. */
  get changes(): FormChange {
    const { fields, edited } = this;
    const [form, baseline] = [fields.current(), edited?.isDraft ? edited.stored : fields.baseline];
    const entered = omitFields(changedFields(form, baseline), fields.suggested);
    return { form, baseline, edited, entered };
  }

  /**
   * Whether a draft keeps its visit date: a note belongs to its day, and so does the photo of a first visit.
   * Any other draft can be finished on any day.
   */
  get hasOwnDate(): boolean {
    const { fields, edited, changes } = this;
    const isFirst = !edited || (edited.isNew && !edited.isVisited);
    const hasPhoto = isFirst && fileChanges(changes).sitePhotos.added.length > 0;
    return isNewNote(changes) || hasPhoto || fields.isDayChosen || edited?.hasOwnDate === true;
  }

  /** Saves the form as a draft, or throws. */
  async keepDraft(): Promise<void> {
    await this.mergeEarlierDraft();
    const { changes, hasOwnDate, origin } = this;
    await saveCustomerFormDraft({
      ...changes,
      hasOwnDate,
      origin,
      suggested: this.fields.suggested,
    });
  }

  /** Merges in the draft that this customer already has, since there can be only one. */
  private async mergeEarlierDraft(): Promise<void> {
    const { edited, fields } = this;
    const earlier = await earlierDraft(fields.current(), edited);
    if (!earlier) return;
    // What a lead or a photo has brought stays, as if it had been entered.
    if (!edited) fields.baseline = newCustomerForm();
    const { hasOwnDate, changes: later } = this;
    this.fill({ ...earlier, origin: { ...earlier.origin, ...definedFields(this.origin) } });
    if (!hasOwnDate) fields.fill({ visitDate: earlier.form.visitDate });
    // A note about another visit is added to that of the earlier draft instead of replacing it.
    const both = [{ ...earlier, baseline: earlier.edited.stored }, later];
    if (!both.every(isNewNote)) return;
    const [first = '', second = ''] = both.map((one) => ownNote(withoutSealed(one.form), one.edited));
    const added = second.replace(edited ? ownNote(withoutSealed(edited.stored), edited) : '', '').trim();
    fields.change({ content: first.includes(added) ? first : `${first}\n${added}` });
  }
}
