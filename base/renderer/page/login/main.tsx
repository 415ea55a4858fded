import '../../../ui/page/kit/kit.css';
import './login.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { rootElement } from '../../../core/page/root';
import { pageContext } from '../page-context';
import { createLogin } from './create-login';
import { LoginWindow } from './login-window';

const root = createRoot(rootElement());
const parts = createLogin(pageContext());
// at once: the terminal's other windows and processes start when this page has loaded, and would slow down its form
flushSync(() => root.render(<LoginWindow parts={parts} />));
