/** What became of it, or what is missing. Its place stays when there is nothing to say. */
export function Tip({ text, isSuccess = false }: { text: string; isSuccess?: boolean }) {
  return (
    <p className={isSuccess ? 'money-tip green' : 'money-tip'} role="status">
      {text}
    </p>
  );
}
