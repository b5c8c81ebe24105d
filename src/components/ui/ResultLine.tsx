/** How the last save of a form went: the error, else the success, else nothing. */
export function ResultLine({ error, success }: { error?: string | null; success?: string | false }) {
  if (error) {
    return (
      <p role="alert" className="text-label font-tegas text-bahaya">
        {error}
      </p>
    );
  }
  return success ? (
    <p role="status" className="text-label font-tegas text-baik">
      {success}
    </p>
  ) : null;
}
