#pragma once

// Whether the operator may see or replace the settings: with a password set he has to give it, once.
bool askSettingsPassword();
