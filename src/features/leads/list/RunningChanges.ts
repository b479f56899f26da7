import type { Lead } from '@/records/base/leadTypes';
import { presentId } from '@/records/queue';

type Patch = Partial<Lead>;

/** A change that shows before it is saved, with what its fields held before. */
export interface RunningChange {
  leadId: string;
  patch: Patch;
  before: Patch;
  isSaved: boolean;
}

/** A lead that was made without network keeps being the same when the backend has given it its id. */
export const isSameLead = (one: string, other: string): boolean => presentId(one) === presentId(other);

const valuesOf = (lead: Lead, patch: Patch): Patch =>
  Object.fromEntries(Object.keys(patch).map((field) => [field, lead[field]]));

/** Remembers the changes that are on their way, so that neither a failure nor a reload undoes any but the right one. */
export class RunningChanges {
  /** Oldest first. */
  private changes: RunningChange[] = [];

  begin(lead: Lead, patch: Patch): RunningChange {
    const change = { leadId: lead.id, patch, before: valuesOf(lead, patch), isSaved: false };
    this.changes.push(change);
    return change;
  }

  /** Answers the values to put back. A field that a later change has set is that one's to put back. */
  fail(change: RunningChange): Patch {
    const at = this.changes.indexOf(change);
    this.changes.splice(at, 1);
    const later = this.changes.slice(at).filter(({ leadId }) => isSameLead(leadId, change.leadId));
    const undo: Patch = {};
    for (const [field, value] of Object.entries(change.before)) {
      (later.find(({ patch }) => field in patch)?.before ?? undo)[field] = value;
    }
    return undo;
  }

  /** Before a read, which will hold what is saved by now. */
  forgetSaved(): void {
    const firstOpen = this.changes.findIndex(({ isSaved }) => !isSaved);
    this.changes = firstOpen < 0 ? [] : this.changes.slice(firstOpen);
  }

  /** What that read has answered, with the changes that it may have missed. */
  layOver(leads: Lead[]): Lead[] {
    const changed = [...leads];
    for (const change of this.changes) {
      const at = changed.findIndex(({ id }) => isSameLead(id, change.leadId));
      const lead = changed[at];
      if (!lead) continue;
      change.before = valuesOf(lead, change.patch);
      changed[at] = { ...lead, ...change.patch };
    }
    return changed;
  }
}
