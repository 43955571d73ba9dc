import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import './vector-picture.css';

const VECTOR = 'image/svg+xml';
const vectorData = /^data:image\/svg\+xml[;,]/i;

export const isVectorType = (mimeType: string): boolean => mimeType.toLowerCase() === VECTOR;
/** Whether a picture made of shapes stands in its own address. */
export const isVectorData = (address: string): boolean => vectorData.test(address);

/** A picture for a lightbox that is no file of the chat. */
export const loosePicture = (address: string, name: string, isVector = isVectorData(address)): AttachmentSummary => ({
  id: 'loose-picture',
  name,
  size: 0,
  kind: 'image',
  mimeType: isVector ? VECTOR : 'image/*',
  previewKind: 'image',
  previewUrl: address,
});

interface Size {
  readonly width: number;
  readonly height: number;
}
const usual: Size = { width: 300, height: 150 };

const wordsOf = (address: string): string => {
  const [head = '', ...rest] = address.split(',');
  const content = decodeURIComponent(rest.join(','));
  return /;base64$/i.test(head) ? atob(content) : content;
};
const numberOf = (root: string, name: string): number =>
  Number(new RegExp(`\\s${name}=["']\\s*([\\d.]+)(?:px)?\\s*["']`).exec(root)?.[1]);

/** As its root says; nobody but the frame may read further. */
export const vectorSize = (address: string): Size => {
  try {
    const [root = ''] = /<svg\b[^>]*>/i.exec(isVectorData(address) ? wordsOf(address) : '') ?? [];
    const [, , boxWidth, boxHeight] = (/\sviewBox=["']([^"']*)/.exec(root)?.[1] ?? '')
      .trim()
      .split(/[\s,]+/)
      .map(Number);
    const width = numberOf(root, 'width') || boxWidth || 0;
    const height = numberOf(root, 'height') || boxHeight || 0;
    return width > 0 && height > 0 ? { width, height } : usual;
  } catch {
    return usual;
  }
};

const inAttribute = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
const pageOf = (address: string): string =>
  '<!doctype html><style>:root{color-scheme:light dark}html,body,img{display:block;width:100%;height:100%;margin:0;object-fit:contain}</style>' +
  `<img alt="" src="${inAttribute(address)}">`;

interface VectorPictureProps {
  readonly address: string;
  readonly description: string;
  readonly class?: string | undefined;
}

/**
 * A picture made of shapes can hold more of them than any computer can draw, and whoever draws it stands still. A frame without an
 * origin has a process of its own, so only the picture does.
 */
export const VectorPicture = (props: VectorPictureProps) => {
  const size = () => vectorSize(props.address);
  return (
    <iframe
      class={`tevu-vector-picture ${props.class ?? ''}`}
      title={props.description}
      sandbox=""
      tabIndex={-1}
      srcdoc={pageOf(props.address)}
      style={{ '--width': `${size().width}px`, '--ratio': size().width / size().height }}
    />
  );
};
