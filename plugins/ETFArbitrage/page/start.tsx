/*
 * Waits for the window, then shows its error or starts the stores before rendering the page that
 * reads them.
 */
import { createRoot } from 'react-dom/client';
import { Root } from './root';
import { startStores, viewApi } from './stores';
import './etf.css';

const error = await viewApi.ready();
const root = createRoot(document.getElementById('main')!);
if (error) root.render(<p className="etf-fault">{error.errmsg}</p>);
else {
  startStores();
  root.render(<Root />);
}
