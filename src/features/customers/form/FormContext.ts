import { createContext, use, useSyncExternalStore } from 'react';

import { isEncrypted } from '@/records/base/piiCrypto';

import type { CustomerForm } from './customerFormState';
import type { FormFields } from './FormFields';
import type { FormView } from './FormView';

type Field = keyof CustomerForm;

export const FormContext = createContext<{ fields: FormFields; view: FormView } | null>(null);

function useForm() {
  const form = use(FormContext);
  if (!form) throw new Error('outside of the customer form');
  return form;
}

export const useFormFields = (): FormFields => useForm().fields;
export const useFormView = (): FormView => useForm().view;

/**
 * Returns the field's value and re-renders only when it changes. A value that can't be decrypted reads as
 * empty; it is kept until the user replaces it.
 */
export function useField<Name extends Field>(name: Name): CustomerForm[Name] {
  const fields = useFormFields();
  const value = () => fields.current()[name];
  const present = useSyncExternalStore(fields.subscribe, value, value);
  return isEncrypted(present) ? ('' as CustomerForm[Name]) : present;
}

export function useProblem(field: Field): string | null {
  const fields = useFormFields();
  const problem = () => fields.problemOf(field);
  return useSyncExternalStore(fields.subscribe, problem, problem);
}
