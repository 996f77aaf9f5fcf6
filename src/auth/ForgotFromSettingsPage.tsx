/*
 * Renders ForgotPasswordPage with fromSettings set, and takes no props.
 */
import { ForgotPasswordPage } from './ForgotPasswordPage';

export default function ForgotFromSettingsPage() {
  return <ForgotPasswordPage fromSettings />;
}
