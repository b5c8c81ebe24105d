-- What was typed in place of an e-mail address may be a password. Neither log nor settings keep it.
DELETE FROM app_settings WHERE key LIKE 'rem_percobaan:masuk:%' AND key NOT LIKE 'rem_percobaan:masuk:%_@_%._%'
  AND substr(key, 21) NOT IN (SELECT LOWER(email) FROM users WHERE email IS NOT NULL);
UPDATE audit_log SET detail = '{"reason":"user_not_found"}'
  WHERE action = 'login_email_failed' AND detail LIKE '{"email":%' AND detail NOT LIKE '{"email":"%_@_%._%","reason":%';
