import { ProductMark } from '@tevu/brand/product-mark.tsx';
import './server-mark.css';

/** The sign of a server. This computer carries the product's own. */
export const ServerMark = () => (
  <span class="server-mark">
    <ProductMark plain />
  </span>
);
