import { DeletionPendingError } from '@/records/driving';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

/** Messages that several driving cost screens have in common. */

export function sayLoadFailed(note: string, error: unknown): void {
  console.error(note, error);
  showToast({ kind: 'error', title: '加载失败' });
}

export function sayFailed(note: string, error: unknown, message: string, title = '错误'): void {
  console.error(note, error);
  showAlert(title, message);
}

export const sayPhotosNotUploaded = (): void =>
  showAlert('照片上传失败', '记录已保存，照片未能上传，已保留在本机，再次保存这条记录时会重新上传');

/** Tells the user that changes made while the form was being saved have to be saved again. */
export const sayUnsavedChanges = (): void =>
  showToast({ kind: 'warning', title: '记录已保存，刚才的修改请再保存一次' });

export const deletionFailure = (error: unknown, otherwise: string): string =>
  error instanceof DeletionPendingError ? error.message : otherwise;
