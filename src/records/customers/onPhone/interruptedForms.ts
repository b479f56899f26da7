import { DAY_MS } from '@/core/lib/dateKeys';
import { accountList, isOfNetworkAccount, type Owned, splitByAccount } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { decryptField, encryptField, preparePiiKey } from '@/records/base/piiCrypto';
import { presentId } from '@/records/queue';

/**
 * The encrypted contents of a form whose user has left the app, for example for a call: Android may end the app
 * in the meantime.
 */
interface InterruptedForm extends Owned {
  /** The ids that the form was opened with. The last one is that of a photo, or empty. */
  ids: readonly string[];
  keptAt: number;
  sealed: string;
  /** Files that must be kept as long as they are listed here. */
  files: readonly string[];
}

/** Longer than any holiday. */
const LIFE_MS = 30 * DAY_MS;

const entry = jsonList<InterruptedForm>('interrupted_forms', { unreadableIsEmpty: true });
const stored = accountList(entry);

const finder =
  (ids: readonly string[]) =>
  (form: InterruptedForm, count = ids.length): boolean => {
    const nameOf = (of: readonly string[]) => JSON.stringify(of.slice(0, count).map(presentId));
    return nameOf(form.ids) === nameOf(ids);
  };

/** Stores the contents of a form, unless they can't be encrypted. */
export async function keepInterrupted(
  ids: readonly string[],
  content: object,
  files: readonly string[],
): Promise<void> {
  if (!(await preparePiiKey())) return;
  const isIt = finder(ids);
  const sealed = encryptField(JSON.stringify(content));
  await stored.change((forms) => [
    ...forms.filter((other) => !isIt(other) && Date.now() - other.keptAt < LIFE_MS),
    { ids, keptAt: Date.now(), files, sealed },
  ]);
}

/**
 * Returns the stored contents of a form, or null if there are none or they can't be decrypted. A form opened
 * without a photo also finds what was entered with one: users needn't remember how they opened the form before.
 */
export async function readInterrupted<Content extends object>(
  ids: readonly string[],
): Promise<{ ids: readonly string[]; content: Content } | null> {
  const isIt = finder(ids);
  const forms = (await stored.read()).filter(({ keptAt }) => Date.now() - keptAt < LIFE_MS);
  const form =
    forms.find((one) => isIt(one)) ??
    (ids.at(-1) ? undefined : forms.findLast((one) => isIt(one, ids.length - 1)));
  if (!form || !(await preparePiiKey())) return null;
  try {
    return { ids: form.ids, content: JSON.parse(decryptField(form.sealed)) as Content };
  } catch {
    return null;
  }
}

export async function dropInterrupted(ids: readonly string[]): Promise<void> {
  const isIt = finder(ids);
  await stored.change((forms) =>
    forms.some((form) => isIt(form)) ? forms.filter((form) => !isIt(form)) : forms,
  );
}

/**
 * Removes the forms of this account and of the offline edition when the phone is wiped. Those of other
 * accounts stay.
 */
export const removeInterruptedForms = (): Promise<unknown> =>
  entry.change(async (forms) => {
    const { others } = await splitByAccount(forms);
    const staying = others.filter(isOfNetworkAccount);
    return staying.length < forms.length ? staying : forms;
  });
