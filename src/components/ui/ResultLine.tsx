import { wayOn } from './WayOn';

/** How the last save of a form went: the error, else the success, else nothing. */
export function ResultLine({ error, success }: { error?: string | null; success?: string | false }) {
  if (error) {
    return (
      <div className="flex flex-wrap items-center justify-end gap-3">
        <p role="alert" className="flex-1 basis-48 text-label font-tegas text-bahaya">
          {error}
        </p>
        {wayOn(error)}
      </div>
    );
  }
  return success ? (
    <p role="status" className="text-label font-tegas text-baik">
      {success}
    </p>
  ) : null;
}
