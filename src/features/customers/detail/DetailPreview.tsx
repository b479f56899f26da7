import { openDocument, saveToGallery } from '@/features/photos';
import { resolvePhotoUri } from '@/records/photos';
import { FilePreview, showAlert } from '@/ui';

import type { CustomerDetail } from './CustomerDetail';
import type { PreviewedFile } from './FilesCard';

type DetailPreviewProps = {
  file: PreviewedFile;
  /** Whether pictures may be shared; a PDF always may. */
  mayShare: boolean;
  onShare: CustomerDetail['handleShareFile'];
  onClose: () => void;
};

/** A photo, bill or contract of the customer over the whole screen. */
export function DetailPreview({ file, mayShare, onShare, onClose }: DetailPreviewProps) {
  const document = { ...file, uri: resolvePhotoUri(file.uri) };

  const save = async () => {
    try {
      if (await saveToGallery(document.uri, file.name || 'image.jpg')) showAlert('成功', '图片已保存到相册');
      else showAlert('提示', '需要相册权限才能保存图片');
    } catch {
      showAlert('错误', '保存图片失败');
    }
  };
  const open = async () => {
    try {
      if (!(await openDocument(document))) showAlert('提示', '当前设备不支持打开文件');
    } catch {
      showAlert('错误', '打开文件失败');
    }
  };
  const share = () => onShare(document.uri, file.name, file.type);
  return (
    <FilePreview
      file={document}
      onClose={onClose}
      onSave={save}
      onShare={mayShare ? share : undefined}
      pdfTitle="PDF 文件"
      pdfButtons={[
        { label: '打开 PDF', onPress: open },
        { label: '分享', kind: 'outline', onPress: share },
      ]}
    />
  );
}
