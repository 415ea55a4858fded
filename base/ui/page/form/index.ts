// Forms as descriptions. A page also loads fields.css.
export { Field, type FieldSpec } from '../../common/form/field';
export { Form, type FormObserver, type FormSpec } from '../../common/form/form';
export { type ControlProps, type FormControls, formControls } from './controls';
export { type FormLine, FormView, type FormViewProps, SubmitButton } from './form-view';
