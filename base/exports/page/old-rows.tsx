import { Icon } from '../../ui/page/kit/icons';
import './exports.css';

/** Who reads a file doesn't see what stands above the list: why its rows may be old, or only a part. */
export function OldRows({ note }: { note: string }) {
  return (
    <p className="export-old" role="status">
      <Icon name="warning" />
      {note}，导出的文件也是如此
    </p>
  );
}
