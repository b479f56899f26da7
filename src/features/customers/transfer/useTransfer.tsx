import { useRef, useState } from 'react';

import { useAuth } from '@/features/accounts/views';
import { BusyCover, useAlert } from '@/ui';

import type { CustomerList } from '../list/CustomerList';
import { exportAll, exportShortSheet } from './exporting';
import { type CustomerImportResult, downloadTemplate, importCustomers } from './importing';
import { ImportResultDialog } from './ImportResultDialog';
import { useImportOwner } from './useImportOwner';

/** Reading or writing a workbook blocks rendering, so the overlay must be drawn before. */
const DRAWING_MS = 80;
const drawn = () => new Promise<void>((done) => requestAnimationFrame(() => setTimeout(done, DRAWING_MS)));

/** Imports and exports of the customer list, one at a time; `overlays` is drawn by the screen. */
export function useTransfer(list: CustomerList, selected: ReadonlySet<string>) {
  const alert = useAlert();
  const { user } = useAuth();
  const { askImportOwner, ownerPicker } = useImportOwner();
  const guard = useRef(false);
  const [coverText, setCoverText] = useState<string | null>(null);
  const [result, setResult] = useState<CustomerImportResult | null>(null);

  const cover = (text: string) => {
    setCoverText(text);
    return drawn();
  };
  const alone = async (work: () => Promise<void>) => {
    if (guard.current) return;
    guard.current = true;
    await work().finally(() => {
      guard.current = false;
      setCoverText(null);
    });
  };
  const exporting = (work: () => Promise<void>) => alone(() => cover('正在导出...').then(work));
  const runImport = () =>
    importCustomers({
      alert,
      userName: user?.display_name || user?.username,
      askImportOwner,
      cover: () => cover('正在导入...'),
      reload: () => void list.refresh('changed'),
    }).then(setResult);

  return {
    isBusy: coverText !== null,
    handleExportAll: () => exporting(() => exportAll(alert, selected, list.current().filter)),
    handleJianyueExport: () => exporting(() => exportShortSheet(alert, selected)),
    handleImport: () => alone(runImport),
    handleDownloadTemplate: () => downloadTemplate(alert),
    overlays: (
      <>
        {coverText !== null && <BusyCover text={coverText} />}
        {ownerPicker}
        {result && <ImportResultDialog {...result} onClose={() => setResult(null)} />}
      </>
    ),
  };
}
