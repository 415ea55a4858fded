import '../../../ui/page/kit/kit.css';
import './login.css';
import { createRoot } from 'react-dom/client';
import { rootElement } from '../../../core/page/root';
import { pageContext } from '../page-context';
import { createLogin } from './create-login';
import { LoginWindow } from './login-window';

createRoot(rootElement()).render(<LoginWindow parts={createLogin(pageContext())} />);
