import { withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { changedFields, refilled } from '@/records/base/changes';
import { definedFields } from '@/records/base/fields';
import type { CustomerFile } from '@/records/base/types';
import { presentId } from '@/records/queue';

import type { CustomerForm, FormChanges } from './customerFormState';
import type { Problem } from './saving/validation';

type Field = keyof CustomerForm;

/** Longest time that a save waits for picked files. */
const PICKED_TIMEOUT_MS = 10_000;

/** Fields that only make sense together: an address and its position, a region and its typed name. */
export const PLACE_FIELDS = ['address', 'latitude', 'longitude', 'reach', 'formerAddress', 'lookup'] as const;
export const TOGETHER = [PLACE_FIELDS, ['region', 'customRegion']] as const;

/** Lists whose entries are merged one by one. */
export const LIST_FIELDS = ['sitePhotos', 'bills', 'contracts'] as const;
export type PickedList = (typeof LIST_FIELDS)[number];

export type ListEntry = string | CustomerFile;
export const entryKey = (entry: ListEntry): string => (typeof entry === 'string' ? entry : entry.id);

/** Returns the `changes` to fields that aren't in `others`. */
export const omitFields = (changes: FormChanges, others: object): FormChanges =>
  Object.fromEntries(Object.entries(changes).filter(([name]) => !(name in others)));

/**
 * The values of the form. Each field is as last filled in (the baseline), *suggested* by the form itself, or
 * *entered* by the user. Controls subscribe to single fields, so that a keystroke doesn't re-render the form.
 */
export class FormFields extends Watched<CustomerForm> {
  private arriving = new Map<Promise<unknown>, PickedList>();
  private problem: Problem | null = null;
  suggested: FormChanges = {};
  /** The user has chosen the visit date, even if it is the preset one. */
  isDayChosen = false;
  /** Length of the visit history in the note, which doesn't count towards the note's limit. */
  historyLength = 0;

  constructor(public baseline: CustomerForm) {
    super(baseline);
  }

  /** Applies entries of the user, given as changes or as a function of the current form. */
  override change(changes: FormChanges | ((form: CustomerForm) => FormChanges)): void {
    const given = typeof changes === 'function' ? changes(this.current()) : changes;
    if (this.problem && this.problem.field in given) this.problem = null;
    if ('visitDate' in given) this.isDayChosen = true;
    if (given.status !== undefined && given.status !== this.current().status) this.removeSuggestions();
    this.suggested = omitFields(this.suggested, given);
    super.change(given);
  }

  /**
   * Fills in what is stored now, except where the user has changed something. `uploaded` returns the address
   * that a photo has after its upload, so that a photo removed in the meantime stays removed.
   */
  fill(stored: FormChanges, uploaded = (address: string) => address): void {
    const { baseline, suggested, withoutSuggestions } = this;
    const keyOf = (entry: unknown) => presentId(uploaded(entryKey(entry as ListEntry)));
    const next = refilled({ form: withoutSuggestions, baseline }, stored, TOGETHER, LIST_FIELDS, keyOf);
    this.baseline = next.baseline;
    this.suggested = {};
    super.change(next.form);
    // Newly stored values take precedence over suggestions.
    if (next.form.status === withoutSuggestions.status)
      this.suggest(omitFields(suggested, changedFields(next.baseline, baseline)));
  }

  /** Fills in defaults for the status, except where the user has entered something. */
  suggest(changes: FormChanges): void {
    const open = omitFields(changes, this.entered);
    this.suggested = { ...this.suggested, ...open };
    super.change(open);
  }

  /** Removes what the previous status has suggested; what the user has entered stays. */
  removeSuggestions(): void {
    const { withoutSuggestions, suggested } = this;
    // The region was suggested for the address, not for the status.
    this.suggested = definedFields({ region: suggested.region });
    super.change({ ...withoutSuggestions, ...this.suggested });
  }

  /** Returns a function that fills in values found later, except in fields changed since this call. */
  prepareLateFill(): (found: FormChanges) => void {
    let baseline = this.current();
    return (found) => {
      const next = refilled({ form: this.current(), baseline }, found, TOGETHER);
      baseline = next.baseline;
      this.change(changedFields(next.form, this.current()));
    };
  }

  get entered(): FormChanges {
    return omitFields(changedFields(this.current(), this.baseline), this.suggested);
  }

  get withoutSuggestions(): CustomerForm {
    return { ...this.baseline, ...this.entered };
  }

  /** Whether the user has entered anything. If not, a form left open overnight takes the new date. */
  get hasInput(): boolean {
    return this.isDayChosen || Object.keys(this.entered).length > 0;
  }

  /** Adds picked photos or files, which may have to be copied first after the picker has closed. */
  async addPicked<List extends PickedList>(list: List, picking: Promise<CustomerForm[List]>): Promise<void> {
    const work = picking.then((picked) => this.change((form) => ({ [list]: [...form[list], ...picked] })));
    this.arriving.set(work, list);
    await work.finally(() => this.arriving.delete(work));
  }

  /** The list that the user is picking something for. */
  get awaited(): PickedList | undefined {
    return [...this.arriving.values()][0];
  }

  /** Waits for picked photos and files, so that a save includes them. */
  async complete(): Promise<void> {
    if (this.arriving.size === 0) return;
    const all = Promise.allSettled(this.arriving.keys());
    await withTimeout(all, PICKED_TIMEOUT_MS, 'still copying').catch(() => undefined);
  }

  /** Marks a field until it is changed. */
  showProblem(problem: Problem): void {
    this.problem = problem;
    super.change({});
  }

  /** Returns why this field keeps the form from being saved, or null. */
  problemOf(field: Field): string | null {
    return this.problem?.field === field ? this.problem.message : null;
  }
}
