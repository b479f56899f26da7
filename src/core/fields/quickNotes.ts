import { jsonList } from '@/core/storage/jsonEntry';
import { usageCounts, type UsageCounts } from '@/core/storage/usageCounts';
import type { IconName } from '@/ui/basics/Icon';

interface NoteTemplate {
  label: string;
  icon: IconName;
  color: string;
}

export const DEFAULT_TEMPLATES: readonly NoteTemplate[] = [
  { label: '已签约', icon: 'handshake', color: '#52c41a' },
  { label: '等领导审核合同，需要上会，继续跟进', icon: 'file-signature', color: '#1890ff' },
  { label: '法务在审合同，继续跟进', icon: 'stamp', color: '#faad14' },
  { label: '领导不在，改天再过来', icon: 'user-clock', color: '#fa8c16' },
  { label: '需要和其他售电公司对比价格', icon: 'scale-balanced', color: '#722ed1' },
  { label: '需要上会研究决定，下次再联系', icon: 'users', color: '#1890ff' },
  { label: '领导考虑一下，下次再跟进', icon: 'user-pen', color: '#13c2c2' },
  { label: '领导暂时不考虑，不想签约', icon: 'ban', color: '#ff4d4f' },
  { label: '已经和其他售电公司签约', icon: 'building', color: '#8c8c8c' },
];

const DEFAULT_LABELS = DEFAULT_TEMPLATES.map(({ label }) => label);

/** A note used this often is offered among the frequent ones. */
const FREQUENT_USES = 5;
const MOST_FREQUENT = 5;

const usage = usageCounts('note_usage_counts');
/** The user's own templates, newest first. */
const customTemplates = jsonList<string>('custom_note_templates');
/** Notes that the user took out of the frequent ones, for good. */
const deletedTags = jsonList<string>('deleted_note_tags');

const ignoreFailure = () => undefined;

export async function trackNoteUsage(text: string): Promise<void> {
  const note = text.trim();
  if (note) await usage.add(note).catch(ignoreFailure);
}

export const getNoteUsageCounts = (): Promise<UsageCounts> => usage.read();

/** Permanently removes a note from the frequent ones. */
export async function resetNoteUsage(text: string): Promise<void> {
  try {
    await usage.reset(text);
    await deletedTags.change((tags) => (tags.includes(text) ? tags : [...tags, text]));
  } catch {
    // the note stays among the frequent ones
  }
}

export const getCustomTemplates = (): Promise<string[]> => customTemplates.read();

/** Offered to features; none calls it. */
export const saveCustomTemplates = (templates: string[]): Promise<void> =>
  customTemplates.write(templates).catch(ignoreFailure);

/** Adds a template and returns the new list. If the template can't be saved, the list doesn't contain it. */
export async function addCustomTemplate(text: string): Promise<string[]> {
  const template = text.trim();
  if (!template) return [];
  return customTemplates
    .change((templates) => (templates.includes(template) ? templates : [template, ...templates]))
    .catch(getCustomTemplates);
}

export const removeCustomTemplate = (text: string): Promise<string[]> =>
  customTemplates
    .change((templates) => templates.filter((other) => other !== text))
    .catch(getCustomTemplates);

/** Returns all notes by which visits can be filtered or counted. */
export async function getAllNoteTemplates(): Promise<string[]> {
  try {
    const [own, deleted] = [await customTemplates.readStrict(), await deletedTags.readStrict()];
    return [...own, ...DEFAULT_LABELS.filter((label) => !own.includes(label))].filter(
      (label) => !deleted.includes(label),
    );
  } catch {
    return [...DEFAULT_LABELS];
  }
}

export type FrequentNote = NoteTemplate & { count: number };

export async function getFrequentNotes(): Promise<FrequentNote[]> {
  const [counts, deleted] = [await getNoteUsageCounts(), await deletedTags.read()];
  return Object.entries(counts)
    .filter(([note, count]) => count >= FREQUENT_USES && !deleted.includes(note))
    .sort(([, one], [, other]) => other - one)
    .slice(0, MOST_FREQUENT)
    .map(([label, count]) => ({ ...templateOf(label), count }));
}

const templateOf = (label: string): NoteTemplate =>
  DEFAULT_TEMPLATES.find((template) => template.label === label) ?? {
    label,
    icon: 'note-sticky',
    color: '#8c8c8c',
  };
