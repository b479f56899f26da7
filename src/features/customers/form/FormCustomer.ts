import { changedFields } from '@/records/base/changes';
import { givenFields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import { uploadedAs } from '@/records/customers';

import { type CustomerForm, newCustomerForm } from './customerFormState';
import { besides, type FormFields } from './FormFields';
import { earlierDraft, type EditedCustomer, type Filling, type FormOrigin, ownNote } from './openForm';
import { fileChanges, type FormChange, isNewNote } from './saving/changes';
import { saveCustomerFormDraft } from './saving/saveDraft';

/** The customer in the form: what stands in the fields, and what is stored of it. */
export class FormCustomer {
  /** Null for one that was never stored, nor kept as a draft. */
  edited: EditedCustomer | null = null;

  constructor(
    private readonly fields: FormFields,
    public origin: FormOrigin,
  ) {}

  /** As it is stored, without what waits in a draft; nothing of a new one. */
  get stored(): CustomerForm | undefined {
    return this.edited?.isNew === false ? this.edited.stored : undefined;
  }

  /** What the user has entered here stays. */
  fill({ form, suggested, edited, origin }: Filling): void {
    const { fields } = this;
    // A note begun below the former visits holds them as they were then.
    const history = 'content' in fields.entered ? this.edited?.history : undefined;
    this.edited = { ...edited, history: history ?? edited.history };
    fields.historyLength = this.edited.history.length;
    this.origin = origin;
    const { visitDate: _, ...undated } = form;
    fields.fill(fields.isBegun ? undated : form, uploadedAs(edited.draftOf ?? edited.id));
    if (fields.current().status === fields.untouched.status) fields.suggest(suggested);
  }

  /** For a save. What waits in a draft was entered, too. */
  get changes(): FormChange {
    const { fields, edited } = this;
    const [form, untouched] = [fields.current(), edited?.isDraft ? edited.stored : fields.untouched];
    const entered = besides(changedFields(form, untouched), fields.suggested);
    return { form, untouched, edited, entered };
  }

  /** A note or a photo belongs to its day; a customer with a name alone can be finished on any. */
  private get isDated(): boolean {
    const { fields, edited, changes } = this;
    const isFilled = isNewNote(changes) || fileChanges(changes).sitePhotos.added.length > 0;
    return isFilled || fields.isDayChosen || edited?.isDated === true;
  }

  /** Fails when it could not be stored. */
  async keepDraft(): Promise<void> {
    await this.takeEarlierDraft();
    const { changes, isDated, origin } = this;
    await saveCustomerFormDraft({ ...changes, isDated, origin, suggested: this.fields.suggested });
  }

  /** A customer has one draft: what waits there already comes in like a late answer. */
  private async takeEarlierDraft(): Promise<void> {
    const { edited, fields } = this;
    const earlier = await earlierDraft(fields.current(), edited);
    if (!earlier) return;
    // What a lead or a photo has brought stays, as if it had been entered.
    if (!edited) fields.untouched = newCustomerForm();
    const { isDated, changes: later } = this;
    this.fill({ ...earlier, origin: { ...earlier.origin, ...givenFields(this.origin) } });
    if (!isDated) fields.fill({ visitDate: earlier.form.visitDate });
    // Who notes another visit has not taken the first one back.
    const both = [{ ...earlier, untouched: earlier.edited.stored }, later];
    if (!both.every(isNewNote)) return;
    const [first = '', second = ''] = both.map((one) => ownNote(withoutSealed(one.form), one.edited));
    const added = second.replace(edited ? ownNote(withoutSealed(edited.stored), edited) : '', '').trim();
    fields.change({ content: first.includes(added) ? first : `${first}\n${added}` });
  }
}
