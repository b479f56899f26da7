import type { IconName, Tone } from '@/ui';

import type { DataScreen, Group } from './DataScreen';
import { handleExport, handleImport } from './flows/jsonFlows';
import { handleExportPhotosOnly, handleImportPhotosOnly } from './flows/photoFlows';
import { handleExportZIP, handleImportZIP } from './flows/zipFlows';

/** A card of the data screen with its button. */
export interface Action {
  label: string;
  description: string;
  button: string;
  icon: IconName;
  tone: Tone;
  group: Group;
  run(screen: DataScreen): Promise<void>;
}

export const exportActions = (serverPhotoCount: number | null): Action[] => [
  {
    label: '导出所有数据',
    description: '将客户、拜访记录、线索客户、油费记录、提醒等所有数据导出为JSON文件',
    button: '导出数据',
    icon: 'download',
    tone: 'primary',
    group: 'export',
    run: handleExport,
  },
  {
    label: '导出数据（含照片）',
    description: '将所有数据和照片（电费账单、合同、现场照片等）导出为ZIP文件',
    button: '导出ZIP（含照片）',
    icon: 'file-zipper',
    tone: 'purple',
    group: 'export',
    run: handleExportZIP,
  },
  {
    label: '仅导出照片',
    description:
      '只把「照片文件」打包为 ZIP（不含客户、拜访等业务数据），用于换机迁移照片。 ZIP 内附 photos_manifest.json，记录每张照片属于哪个客户、谁拍的、何时何地拍的 —— 导入时据此自动还原归属并显示客户名。 （网络版：服务器照片；离线版：本机照片）' +
      (serverPhotoCount === null ? '' : `（当前可导出 ${serverPhotoCount} 张）`),
    button: '导出照片（ZIP）',
    icon: 'images',
    tone: 'orange',
    group: 'photoExport',
    run: handleExportPhotosOnly,
  },
];

export const IMPORT_ACTIONS: readonly Action[] = [
  {
    label: '导入数据文件',
    description: '从JSON文件导入数据，支持覆盖导入和合并导入两种方式',
    button: '导入数据',
    icon: 'upload',
    tone: 'success',
    group: 'import',
    run: handleImport,
  },
  {
    label: '导入数据文件（含照片）',
    description: '从ZIP文件导入所有数据和照片（电费账单、合同、现场照片等）',
    button: '导入ZIP（含照片）',
    icon: 'file-zipper',
    tone: 'purple',
    group: 'import',
    run: handleImportZIP,
  },
  {
    label: '仅导入照片',
    description:
      '从照片备份 ZIP 还原照片，不影响客户、拜访等业务数据。 后台已关闭「照片上传」时直接导入本机；开启时上传服务器并回填。 备份内含归属清单时，会自动把照片挂到对应客户名下并显示客户名。',
    button: '导入照片',
    icon: 'images',
    tone: 'cyan',
    group: 'photoImport',
    run: handleImportPhotosOnly,
  },
];
