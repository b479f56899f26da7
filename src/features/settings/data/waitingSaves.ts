import { plainText } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import { pendingCustomers } from '@/records/customers';
import { pendingLeads } from '@/records/leads';
import { isLocalUri } from '@/records/photos';
import {
  type Body,
  conflictingValues,
  kindOf,
  createsRecord,
  type Part,
  type Save,
  type SaveStore,
  sendAgain,
} from '@/records/queue';

/** A save that the backend has not taken, in words. */
export interface WaitingSave {
  key: string;
  kind: '客户' | '线索';
  name: string;
  /** One line for each part: the names of the changed fields, or the whole text of a visit. */
  lines: string[];
  /** Why it was refused. It is then only sent again when the user retries it. */
  refused?: string;
}

const countOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);
const noted = (what: string, { content }: Body) =>
  plainText(content) ? `${what}：${plainText(content)}` : what;

const WORDS: Readonly<Record<string, (data: Body) => string>> = {
  customer: () => '新客户',
  visit: (data) => noted(plainText(data.visitType) || '拜访', data),
  visitChange: (data) => noted('修改拜访', data),
  visitPictures: ({ images }) => `拜访照片 ${countOf(images)} 张`,
  sitePhotos: ({ addresses }) =>
    countOf(addresses) > 0 ? `现场照片 ${countOf(addresses)} 张` : '删除现场照片',
  files: ({ files }) => (countOf(files) > 0 ? `附件 ${countOf(files)} 个` : '删除附件'),
  photoBinding: () => '关联拍照记录',
  photoDeletion: () => '删除照片',
  leadConversion: () => '线索转为客户',
  completedDraft: () => '完成草稿',
  lead: () => '新线索',
  leadFollowup: (data) => noted('跟进', data),
  leadFollowupChange: (data) => noted(data._deleted ? '删除跟进' : '修改跟进', data),
};

const lineOf = ({ kind, data, isUndone }: Part): string =>
  `${isUndone ? '删除' : ''}${WORDS[kind]?.(withoutSealed(data)) ?? '资料'}`;

/**
 * Returns the names of the changed fields. If a colleague has changed them since, includes the user's values,
 * so that the user can decide.
 */
function changeLine(part: Part): string | null {
  const { comparison } = kindOf(part);
  if (!comparison) return null;
  const titles = new Set(Object.keys(part.data).flatMap((field) => comparison.titleOf(field) ?? []));
  const changes = conflictingValues(part) ?? [...titles].join('、');
  return changes ? `修改：${changes}` : '修改资料';
}

const STORES: readonly (readonly [WaitingSave['kind'], SaveStore])[] = [
  ['客户', pendingCustomers],
  ['线索', pendingLeads],
];

const asWords =
  (kind: WaitingSave['kind']) =>
  ({ key, parts, ...save }: Save): WaitingSave => {
    const { name, refused } = withoutSealed(save);
    return {
      key,
      kind,
      name: name || '未命名',
      lines: parts.map((part) => changeLine(part) ?? lineOf(part)),
      refused,
    };
  };

/** Returns the saves of this account, oldest first, without private leads, which stay on the phone. */
export async function readWaitingSaves(): Promise<WaitingSave[]> {
  const found: WaitingSave[] = [];
  for (const [kind, store] of STORES)
    found.push(...(await store.list((save) => !store.staysHere(save))).map(asWords(kind)));
  return found;
}

/** Counts the pictures of customers and visits that haven't been uploaded yet. */
export async function countPicturesOfSaves(): Promise<number> {
  const saves = await pendingCustomers.listWaiting();
  const pictures = saves.flatMap(({ parts }) => parts.flatMap(({ data }) => [data.addresses, data.images]));
  return pictures.flat().filter((address) => isLocalUri(address as string)).length;
}

const storeOf = ({ kind }: WaitingSave): SaveStore => STORES.find(([name]) => name === kind)![1];

/**
 * Discards a save. For a new record, everything that belongs to it is discarded too, and whatever may have
 * reached the backend is deleted there.
 */
export async function dropSave(save: WaitingSave): Promise<void> {
  const store = storeOf(save);
  const [stored] = await store.listStrict(({ key }) => key === save.key);
  const isNew = stored && createsRecord(stored);
  if (!(isNew && (await store.dropCreate(stored.id)))) await store.drop(({ key }) => key === save.key);
}

/** Sends a refused save again. Throws with the reason when it is refused once more. */
export const retrySave = async (save: WaitingSave): Promise<void> =>
  void (await sendAgain(storeOf(save), save.key));
