import { withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { changedFields, refilled } from '@/records/base/changes';
import { givenFields } from '@/records/base/fields';
import type { CustomerFile } from '@/records/base/types';
import { presentId } from '@/records/queue';

import type { CustomerForm, FormChanges } from './customerFormState';
import type { Problem } from './saving/validation';

type Field = keyof CustomerForm;

/** A save does not wait longer than this for something that was picked. */
const ARRIVAL_MS = 10_000;

/** A position belongs to its address, a typed region to the choice of one. */
export const PLACE = ['address', 'latitude', 'longitude', 'reach', 'formerAddress', 'lookup'] as const;
export const TOGETHER = [PLACE, ['region', 'customRegion']] as const;

/** Their entries are added and removed one by one. */
export const LISTS = ['sitePhotos', 'bills', 'contracts'] as const;
export type PickedList = (typeof LISTS)[number];

export type ListEntry = string | CustomerFile;
export const entryKey = (entry: ListEntry): string => (typeof entry === 'string' ? entry : entry.id);

/** Of these changes the ones to fields that the others leave alone. */
export const besides = (changes: FormChanges, others: object): FormChanges =>
  Object.fromEntries(Object.entries(changes).filter(([name]) => !(name in others)));

/**
 * What stands in the form: each field is as it was filled in last (*untouched*), or *suggested* by the form itself, or
 * *entered* by the user. Whoever draws a field looks at that field alone, so that a key stroke draws one field anew and not
 * the whole form.
 */
export class FormFields extends Watched<CustomerForm> {
  private arriving = new Map<Promise<unknown>, PickedList>();
  private problem: Problem | null = null;
  suggested: FormChanges = {};
  /** The user has chosen the day of the visit, be it the one that stood there. */
  isDayChosen = false;
  /** Letters of former visits in the note: they don't count towards its limit. */
  historyLength = 0;

  constructor(public untouched: CustomerForm) {
    super(untouched);
  }

  /** Changes may follow from what the form holds at this moment. */
  override change(changes: FormChanges | ((form: CustomerForm) => FormChanges)): void {
    const given = typeof changes === 'function' ? changes(this.current()) : changes;
    if (this.problem && this.problem.field in given) this.problem = null;
    if ('visitDate' in given) this.isDayChosen = true;
    if (given.status !== undefined && given.status !== this.current().status) this.withdraw();
    this.suggested = besides(this.suggested, given);
    super.change(given);
  }

  /**
   * Fills in what is stored by now, but for what the user has changed here. A photo that was taken out during its upload is
   * stored under another address: for a customer's `uploaded` tells which.
   */
  fill(stored: FormChanges, uploaded = (address: string) => address): void {
    const { untouched, suggested, withoutSuggestions } = this;
    const keyOf = (entry: unknown) => presentId(uploaded(entryKey(entry as ListEntry)));
    const next = refilled({ form: withoutSuggestions, untouched }, stored, TOGETHER, LISTS, keyOf);
    this.untouched = next.untouched;
    this.suggested = {};
    super.change(next.form);
    // What is stored by now is better than a suggestion.
    if (next.form.status === withoutSuggestions.status)
      this.suggest(besides(suggested, changedFields(next.untouched, untouched)));
  }

  /** Fills in what follows from the status, but for what the user has entered. */
  suggest(changes: FormChanges): void {
    const open = besides(changes, this.entered);
    this.suggested = { ...this.suggested, ...open };
    super.change(open);
  }

  /** What a status has filled in goes with that status; what the user has entered stays. */
  withdraw(): void {
    const { withoutSuggestions, suggested } = this;
    // The region follows from the address.
    this.suggested = givenFields({ region: suggested.region });
    super.change({ ...withoutSuggestions, ...this.suggested });
  }

  /** For what takes a while to be found: the answer fills in what the user leaves alone from now on. */
  awaiting(): (found: FormChanges) => void {
    let untouched = this.current();
    return (found) => {
      const next = refilled({ form: this.current(), untouched }, found, TOGETHER);
      untouched = next.untouched;
      this.change(changedFields(next.form, this.current()));
    };
  }

  get entered(): FormChanges {
    return besides(changedFields(this.current(), this.untouched), this.suggested);
  }

  get withoutSuggestions(): CustomerForm {
    return { ...this.untouched, ...this.entered };
  }

  /** A form that stands open overnight takes the new day, unless it is begun. */
  get isBegun(): boolean {
    return this.isDayChosen || Object.keys(this.entered).length > 0;
  }

  /** Picked photos and files may have to be copied first, which takes a while after the picker has closed. */
  async arrival<List extends PickedList>(list: List, picking: Promise<CustomerForm[List]>): Promise<void> {
    const work = picking.then((picked) => this.change((form) => ({ [list]: [...form[list], ...picked] })));
    this.arriving.set(work, list);
    await work.finally(() => this.arriving.delete(work));
  }

  /** For which list the user is picking something. */
  get awaited(): PickedList | undefined {
    return [...this.arriving.values()][0];
  }

  /** Before the form is stored: nothing that was picked is left out. */
  async complete(): Promise<void> {
    if (this.arriving.size === 0) return;
    const all = Promise.allSettled(this.arriving.keys());
    await withTimeout(all, ARRIVAL_MS, 'still copying').catch(() => undefined);
  }

  /** Marks a field until it is changed. */
  blame(problem: Problem): void {
    this.problem = problem;
    super.change({});
  }

  /** Why the form could not be saved, where this field is to blame. */
  problemOf(field: Field): string | null {
    return this.problem?.field === field ? this.problem.message : null;
  }
}
