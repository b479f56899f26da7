import { toLocalDateKey } from '@/core/lib/dateKeys';
import { reachOf } from '@/core/location/spots';
import { resolvePhotoUri } from '@/records/photos';

import { type CustomerForm, newCustomerForm } from './customerFormState';
import { detectRegionFromAddress } from './formRules';

export interface FormParams {
  /** The customer or draft to edit. */
  editId: string;
  /** The telephone lead that becomes a customer. */
  convertFrom: string;
  /** "true" when the form starts with a photo and its location. */
  fromPhoto: string;
  photoUri: string;
  /** The phone's copy of the photo. */
  photoFallbackUri: string;
  latitude: string;
  longitude: string;
  /** Accuracy of the position in metres. */
  accuracy: string;
  address: string;
  /** The photo record to link to the customer after saving. */
  photoRecordId: string;
  photoCaptureDate: string | number;
}

function captureDay(value: string | number | undefined): string | undefined {
  // The route may pass milliseconds as a text.
  const moment = Number(value) || value;
  return moment ? toLocalDateKey(moment) || undefined : undefined;
}

/** Returns the initial form: empty, or with a photo and its location. */
export function startOf(params: Partial<FormParams>): CustomerForm {
  const form = newCustomerForm(captureDay(params.photoCaptureDate));
  if (params.fromPhoto !== 'true') return form;
  const { address = '', photoUri } = params;
  const accuracy = parseFloat(params.accuracy ?? '');
  return {
    ...form,
    address,
    ...detectRegionFromAddress(address),
    latitude: parseFloat(params.latitude ?? '') || null,
    longitude: parseFloat(params.longitude ?? '') || null,
    reach: accuracy ? reachOf(accuracy) : null,
    sitePhotos: photoUri ? [resolvePhotoUri(photoUri)] : [],
  };
}
